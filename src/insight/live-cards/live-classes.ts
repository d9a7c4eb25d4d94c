import { CARD_CLASSES, type CandidateClass, type CardClass } from "../../record/index.ts";
import { secsOf } from "../closing-card/followup-card.ts";
import {
  commits,
  consequential,
  intentional,
  mentions,
  ownedHere,
  ownerless,
  resolvedCue,
} from "../language/cues.ts";
import { evidence } from "../language/evidence.ts";
import { contradiction, strong, strongTyped } from "../language/number-conflict.ts";
import { typed } from "../language/read-numbers.ts";
import { contentTokens, sim } from "../language/text-tools.ts";
import { onTopic } from "../language/topic-words.ts";
import type { LiveLine } from "./live-lines.ts";
import type { Opportunity } from "./live-prompts.ts";
import { type MemoryRecord, retrieve } from "./memory-records.ts";

/**
 * What the model noticed may be wrong. Before another request is spent on it, it must rest on a line that was said
 * and on words and numbers that are there, and its class decides what it may become.
 */

export type GroundParams = {
  /** How much of a record must be spoken of. */
  topicBar: number;
  /** Once this share of a record's words was said again in so many last lines, a card about the record is settled. */
  guardShare: number;
  guardLines: number;
};

type Grounding = {
  anchor: LiveLine;
  /** The anchor first. */
  evidence: LiveLine[];
};

/** The place of an opportunity in the transcript; null when it has none. */
export function ground(
  { at, ev, rec, text }: Opportunity,
  {
    lines,
    newFrom,
    records,
  }: { lines: readonly LiveLine[]; newFrom: number; records: readonly MemoryRecord[] },
): Grounding | null {
  const fresh = lines.filter(({ t }) => t > newFrom);
  const cited = [...new Set([at, ...ev])].flatMap((mark) => lines.find((line) => line.mark === mark) ?? []);
  let anchor = fresh.find(({ mark }) => mark === at);
  if (!anchor) {
    if (secsOf(at) === null || cited.length === 0 || fresh.length === 0) return null;
    const words = contentTokens(text);
    anchor =
      fresh.findLast((line) => contentTokens(line.text).some((word) => words.includes(word))) ??
      lines.at(-1)!;
  }
  const record = records.find(({ id }) => id === rec);
  if (rec && !record) return null;

  const place = lines.indexOf(anchor);
  const near = new Set([...lines.slice(Math.max(0, place - 2), place + 3), ...cited]);
  const recorded = record ? [record.text, record.date] : [];
  const textsOf = (said: Iterable<LiveLine>) => [...Array.from(said, (line) => line.text), ...recorded];
  const { verdict, why } = evidence(text, textsOf(near).join("\n"), () => textsOf(lines));
  if (verdict === "drop" && !(why === "words" && record)) return null;
  return { anchor, evidence: [...new Set([anchor, ...cited])] };
}

const together = (texts: readonly string[]): string => texts.join(" \n ");

/** Whether every telling number of a card was said or recorded. */
export function numbersSupported(
  { text, evidence: texts }: { text: string; evidence: readonly string[] },
  cited: readonly MemoryRecord[],
  said: readonly string[],
): boolean {
  const known = [together(texts), ...cited.flatMap(({ text, date }) => [text, date]), ...said];
  return typed(text)
    .filter(({ v }) => strong(v))
    .every((number) => known.some((source) => typed(source).some(({ v }) => v === number.v)));
}

type Classed = Pick<Opportunity, "kind" | "type" | "text" | "rec" | "owner"> & {
  evidence: readonly string[];
};

/** What a candidate could become; the first rule that applies decides. */
export function classify(
  { kind, type, text, rec, owner, evidence: texts }: Classed,
  records: readonly MemoryRecord[],
  { topicBar }: Pick<GroundParams, "topicBar">,
): CandidateClass {
  const said = together(texts);
  const both = together([...texts, text]);
  const isOnTopic = (record: MemoryRecord) => onTopic(record.text, both) >= topicBar;
  const named = records.find(({ id }) => id === rec);
  const pool = [...new Set([...(named ? [named] : []), ...retrieve(records, [said, text])])];
  const task = pool.find((record) => record.kind === "task");
  const unverified = (
    status: CandidateClass["status"],
    why: string,
    record?: MemoryRecord,
  ): CandidateClass => ({ status, verified: false, why, cite: record ? [record.id] : [] });
  const verified: typeof unverified = (...what) => ({ ...unverified(...what), verified: true });

  if (type === "change") return unverified("change", "model-change");
  if (intentional(said)) return unverified("change", "intentional-cue");

  if (type === "conflict") {
    const differs = (record: MemoryRecord) => contradiction(record.text, said).conflict;
    // What the model calls a conflict with one record isn't held against another.
    const record = named ?? pool.find((one) => isOnTopic(one) && differs(one));
    if (!record) return unverified("historical", "no-record");
    return differs(record)
      ? verified("numeric", "numbers-differ", record)
      : verified("historical", "conflicts-cited-record", record);
  }

  if (type === "task-gap" || kind === "followup") {
    if (task && isOnTopic(task) && namesAnotherOwner(said, task, records))
      return verified("commitment", "owner-conflicts-record", task);
    if (ownedHere(said)) return unverified("commitment", "owner-named", task);
    const isLeft = owner === "none" || ownerless(said);
    return isLeft
      ? verified("commitment", "ownerless", task)
      : unverified("commitment", "owner-unclear", task);
  }
  if (type === "open-issue" || type === "risk" || kind === "anticipate") {
    const bears = task && (commits(said) || consequential(both));
    return bears
      ? verified("dependency", "open-prerequisite", task)
      : unverified("dependency", "no-open-prerequisite", task);
  }
  if (type === "question" || kind === "question") {
    // The record may be in the other language, and have no word in common.
    const answer = named ?? pool.find(isOnTopic);
    return answer
      ? verified("missing", "memory-answers", answer)
      : unverified("other", "question-without-record");
  }
  return unverified("other", `type-${type}`);
}

/** Whether the people name another owner whom the records know, and not the task's own. */
function namesAnotherOwner(said: string, task: MemoryRecord, records: readonly MemoryRecord[]): boolean {
  if (!task.owner || mentions(said, task.owner)) return false;
  return records.some(({ owner }) => owner.length >= 2 && owner !== task.owner && mentions(said, owner));
}

/** The class whose checks a candidate must pass. */
export const typeOf = ({ status, verified }: CandidateClass): CardClass =>
  (verified && CARD_CLASSES.find((type) => type === status)) || "other";

/** Whether the room has settled a candidate in the lines after it. */
export function selfRepair(
  { text, evidence: texts, g }: { text: string; evidence: readonly string[]; g: CandidateClass },
  cited: readonly MemoryRecord[],
  later: readonly LiveLine[],
  { guardLines, guardShare }: Pick<GroundParams, "guardLines" | "guardShare">,
): boolean {
  const recordTexts = cited.map((record) => record.text);
  const topic = new Set([text, ...texts, ...recordTexts].flatMap((source) => contentTokens(source)));
  const recorded = new Set(recordTexts.flatMap((source) => strongTyped(source).map(({ v }) => v)));
  const saysRecorded = (line: LiveLine) => strongTyped(line.text).some(({ v }) => recorded.has(v));
  const isAgainstRecord = g.status === "numeric" || g.status === "historical";

  // "Already signed" settles no contradiction: people may have signed the wrong number.
  const settles = (line: LiveLine) =>
    (isAgainstRecord ? intentional(line.text) || saysRecorded(line) : resolvedCue(line.text)) ||
    (g.status === "commitment" && ownedHere(line.text));
  const isOnTopic = (line: LiveLine) =>
    sim(text, line.text) >= 0.34 || contentTokens(line.text).filter((word) => topic.has(word)).length >= 2;
  if (later.some((line) => isOnTopic(line) && settles(line))) return true;

  // People may also repeat what the record says without a word of the candidate.
  const tail = later.slice(-guardLines);
  const words = new Set(recordTexts.flatMap((source) => contentTokens(source)));
  if (tail.length === 0 || words.size === 0 || !(isAgainstRecord || g.status === "missing")) return false;
  const said = new Set(tail.flatMap((line) => contentTokens(line.text)));
  const share = [...words].filter((word) => said.has(word)).length / words.size;
  return share >= guardShare && (recorded.size === 0 || tail.some(saysRecorded));
}
