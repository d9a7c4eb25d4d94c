import { oneLine } from "../../base/cut-text.ts";
import type { EarlierMeeting } from "../../record/index.ts";
import { contradiction } from "../language/number-conflict.ts";
import { contentTokens, overlap } from "../language/text-tools.ts";

/** One decision or open task of an earlier meeting. */
export type MemoryRecord = {
  /** The place in the list that the prompt was given: m1.d0 is the newest meeting's first decision. */
  id: string;
  ref: string;
  kind: "decision" | "task";
  text: string;
  owner: string;
  date: string;
  title: string;
  /** 1 is the newest meeting. */
  age: number;
};

export function recordsOf(earlier: readonly EarlierMeeting[]): MemoryRecord[] {
  return earlier.flatMap(({ ref, title, date, decisions, open }, i) => {
    const meeting = {
      ref,
      date: oneLine(date, 12),
      title: oneLine(title, 80),
      age: Number(/^m(\d+)$/.exec(ref)?.[1] ?? i + 1),
    };
    return [
      ...decisions.map((text, at) => ({
        id: `${ref}.d${at}`,
        kind: "decision" as const,
        text: oneLine(text, 300),
        owner: "",
        ...meeting,
      })),
      ...open.map(({ task, owner }, at) => ({
        id: `${ref}.t${at}`,
        kind: "task" as const,
        text: oneLine(task, 300),
        owner: oneLine(owner, 60),
        ...meeting,
      })),
    ].filter(({ text }) => text);
  });
}

const byId = (a: MemoryRecord, b: MemoryRecord): number => (a.id < b.id ? -1 : a.id > b.id ? 1 : 0);

/** The records as a prompt shows them, the oldest meeting first. */
export function memoryBlock(records: readonly MemoryRecord[]): string {
  return [...records]
    .sort((a, b) => b.age - a.age || byId(a, b))
    .map(
      ({ id, kind, owner, text, title, date }) =>
        `[${id}] ${kind}${owner && ` (${owner})`}: ${text} — ${[title, date].filter(Boolean).join(", ")}`,
    )
    .join("\n");
}

/** The records that some texts are about, the best first. */
export function retrieve(
  records: readonly MemoryRecord[],
  texts: readonly string[],
  { max = 4, budgetChars = 2400 }: { max?: number; budgetChars?: number } = {},
): MemoryRecord[] {
  const ranked = records
    .map((record) => {
      const words = contentTokens(record.text);
      const counts = texts.map((text) => overlap(contentTokens(text), words));
      return {
        record,
        count: Math.max(0, ...counts),
        isAbout: words.length > 0 && Math.max(0, ...counts) >= Math.min(2, words.length),
        conflicts: texts.some((text) => contradiction(record.text, text).conflict),
      };
    })
    .filter(({ isAbout }) => isAbout)
    .sort(
      (a, b) =>
        Number(b.conflicts) - Number(a.conflicts) ||
        b.count - a.count ||
        a.record.age - b.record.age ||
        byId(a.record, b.record),
    );
  const taken: MemoryRecord[] = [];
  let chars = 0;
  for (const { record } of ranked) {
    chars += record.text.length;
    if (taken.length >= max || chars > budgetChars) break;
    taken.push(record);
  }
  return taken;
}
