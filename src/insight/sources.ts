import type { EarlierMeeting, FollowupItem } from "../record/index.ts";
import { refOf } from "./followup-card.ts";
import { recordsOf } from "./live-memory.ts";
import { unsaidSource } from "./unsaid-words.ts";

export type Known = {
  /** What the model had before it. */
  earlier: readonly EarlierMeeting[];
  said: readonly string[];
  people: readonly string[];
};

/**
 * The earlier meetings that an item rests on: those from which it is known to come, and those whose unsaid words it has.
 * What one of them says is no secret of another. A person's name is a weak sign: it counts where there is no other one.
 */
export function sourcesOf(
  texts: readonly string[],
  from: readonly (EarlierMeeting | undefined)[],
  { earlier, said, people }: Known,
): Pick<FollowupItem, "ref" | "also"> {
  const sources = new Set(from.filter((meeting) => meeting !== undefined));
  const unsaid = (names: readonly string[]) => {
    const records = recordsOf(earlier.filter((meeting) => !sources.has(meeting)));
    const known = { said: [...said, ...[...sources].flatMap(wordsOf)], people: names };
    for (const text of texts) {
      const found = unsaidSource(text, records, known);
      if (found) return earlier.find(({ ref }) => ref === found.ref);
    }
    return undefined;
  };
  for (let source = unsaid([]); source; source = unsaid([])) sources.add(source);
  const guess = sources.size === 0 && unsaid(people);
  if (guess) sources.add(guess);
  const [ref, ...also] = [...sources].map(refOf);
  return { ...(ref && { ref }), ...(also.length > 0 && { also }) };
}

const wordsOf = ({ title, summary, decisions, open, people }: EarlierMeeting): string[] => [
  ...[title, summary, ...decisions, ...people],
  ...open.flatMap(({ task, owner }) => [task, owner ?? ""]),
];
