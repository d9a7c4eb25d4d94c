import type { EarlierMeeting, FollowupItem } from "../record/index.ts";
import { refOf } from "./followup-card.ts";
import { type MemoryRecord, recordsOf } from "./live-memory.ts";
import { unsaidSource } from "./unsaid-words.ts";

export type Known = {
  /** What the model had before it. */
  earlier: readonly EarlierMeeting[];
  said: readonly string[];
  people: readonly string[];
};

/**
 * The earlier meetings that an item rests on: those from which it is known to come, and those whose unsaid words it has.
 * What one of them says is no secret of another.
 */
export function sourcesOf(
  texts: readonly string[],
  from: readonly (EarlierMeeting | undefined)[],
  { earlier, said, people }: Known,
): Pick<FollowupItem, "ref" | "also"> {
  const records = recordsOf(earlier);
  const sources = [...new Set(from)].filter((meeting) => meeting !== undefined);
  for (;;) {
    const others = records.filter(({ ref }) => !sources.some((source) => source.ref === ref));
    const known = { said: [...said, ...sources.flatMap(wordsOf)], people };
    let source: MemoryRecord | undefined;
    for (const text of texts) source ??= unsaidSource(text, others, known);
    if (!source) break;
    sources.push(earlier.find(({ ref }) => ref === source.ref)!);
  }
  const [ref, ...also] = sources.map(refOf);
  return { ...(ref && { ref }), ...(also.length > 0 && { also }) };
}

const wordsOf = ({ title, summary, decisions, open, people }: EarlierMeeting): string[] => [
  ...[title, summary, ...decisions, ...people],
  ...open.flatMap(({ task, owner }) => [task, owner ?? ""]),
];
