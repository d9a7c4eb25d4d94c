import { breathe } from "../base/breathe.ts";
import { clausesOf } from "./clauses.ts";
import { agreedOn, comesFirst, consequential, decisionCues, leftToSomebody, movesOn, nods } from "./cues.ts";
import { AT_ONCE, isTaken } from "./live-checks.ts";
import type { LiveLine } from "./live-lines.ts";
import { isReplaced, type MemoryRecord } from "./live-memory.ts";
import { contradiction, strongTyped } from "./numbers.ts";
import { saysOtherNumber } from "./other-number.ts";
import { typed } from "./read-numbers.ts";
import { fold, overlap } from "./text-tools.ts";
import { onTopic, topicWords } from "./topic-words.ts";

/**
 * What the words alone point at in the new lines. The model judges each hint for itself, but one that believes them all
 * should show no false card: where the words leave a doubt, there is none.
 */
export async function hints(
  lines: readonly LiveLine[],
  newFrom: number,
  records: readonly MemoryRecord[],
  max: number,
): Promise<string[]> {
  const numbered = records.filter(({ text }) => strongTyped(text).length > 0);
  const found: Record<"numbers" | "tasks" | "commitment", string[]> = {
    numbers: [],
    tasks: [],
    commitment: [],
  };
  for (const [at, line] of lines.entries()) {
    if (!(line.t > newFrom)) continue;
    const near = lines.slice(Math.max(0, at - AT_ONCE), at + AT_ONCE + 1).filter((one) => one !== line);
    found.numbers.push(...numberHint(line, near, numbered));
    if (isLeftToNobody(lines, at))
      found.tasks.push(`[${line.mark}] a consequential task; nobody has taken it yet`);
    if (found.commitment.length === 0) found.commitment = commitHint(line, lines, records);
    if (at % 20 === 19) await breathe();
  }
  return [...new Set(Object.values(found).flat())].slice(0, max);
}

function numberHint(
  { text, mark }: LiveLine,
  near: readonly LiveLine[],
  records: readonly MemoryRecord[],
): string[] {
  if (strongTyped(text).length === 0) return [];
  const record = records.find((one) => saysOtherNumber(one.text, text));
  if (!record || !stillHolds(record, text, records)) return [];
  const { said, recorded } = contradiction(record.text, text);
  // Who says the recorded number, too, corrects a slip, compares or changes it.
  const isKnown = near.some((line) => typed(line.text).some(({ v }) => recorded.includes(v)));
  return isKnown
    ? []
    : [`[${mark}] says ${said.join(", ")}; record ${record.id} says ${recorded.join(", ")}`];
}

/** No other record that is as new has a number for the same, in whatever words. */
const stillHolds = (record: MemoryRecord, said: string, records: readonly MemoryRecord[]): boolean =>
  !isReplaced(record, said, records) &&
  !records.some(
    (other) => other !== record && other.age <= record.age && onTopic(other.text, record.text) > 0.5,
  );

/**
 * Whether a line leaves something to be done and the meeting goes on to its next point, at most with a nod. An answer may have
 * any words, a name alone or a question: only this tells that nobody gave one.
 */
function isLeftToNobody(lines: readonly LiveLine[], at: number): boolean {
  const { text: task } = lines[at]!;
  const act = leftToSomebody(task);
  if (!act || !consequential(task)) return false;
  const later = lines.slice(at + 1).map(({ text }) => text);
  const next = later[nods(later[0] ?? "") ? 1 : 0] ?? "";
  const comesBack = (text: string) =>
    fold(text).includes(act) || overlap(topicWords(task), topicWords(text)) > 0;
  return movesOn(next) && !isTaken([task, ...later], task) && !later.slice(0, AT_ONCE).some(comesBack);
}

/** Open checks of what the line commits to, where it speaks of nothing else and nobody has spoken of them. */
function commitHint(
  { text, mark }: LiveLine,
  lines: readonly LiveLine[],
  records: readonly MemoryRecord[],
): string[] {
  const isDenied = clausesOf(text).some(({ negated }) => negated);
  if (isDenied || !decisionCues(text).includes("approaching") || !consequential(text)) return [];
  const words = topicWords(text);
  const isThing = (word: string) =>
    !consequential(word) && !agreedOn(word) && decisionCues(word).length === 0;
  const things = topicWords((text.match(/\p{L}+/gu) ?? []).filter(isThing).join(" "));
  const isOpen = ({ kind, text: task }: MemoryRecord) => {
    if (kind !== "task" || !comesFirst(task) || !consequential(task)) return false;
    const asked = topicWords(task);
    const rest = asked.filter((word) => overlap([word], words) === 0);
    return (
      asked.length - rest.length >= 2 &&
      overlap(things, asked) === things.length &&
      !lines.some((line) => overlap(rest, topicWords(line.text)) > 0)
    );
  };
  const ids = records.filter(isOpen).map(({ id }) => id);
  return ids.length > 0
    ? [`[${mark}] the room moves to commit; open records: ${ids.slice(0, 5).join(", ")}`]
    : [];
}
