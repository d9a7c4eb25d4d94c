import { mentions } from "./cues.ts";
import type { MemoryRecord } from "./live-memory.ts";
import { strongTyped } from "./numbers.ts";
import { contentTokens, isArabic, overlap, skeleton } from "./text-tools.ts";

/** What the words of an item may come from. */
type Remembered = Pick<MemoryRecord, "ref" | "text">;

/** So many words in a row are nobody's chance. */
const RUN = 3;

/** Whether an item has words of the record that it rests on, though nobody has said them in this meeting. */
export function repeats(text: string, record: Remembered, said: readonly string[]): boolean {
  const recorded = contentTokens(record.text);
  const isIn = (word: string, words: readonly string[]) => overlap([word], words) > 0;
  return contentTokens(text).some(
    (word) => isIn(word, recorded) && !said.some((line) => isIn(word, contentTokens(line))),
  );
}

/**
 * The record whose unsaid words an item has without naming it: the model had it before it. Told by three words in a row,
 * or by a person or a sum that only the record's meeting knows. Two common words are no sign.
 */
export function unsaidSource<Known extends Remembered>(
  text: string,
  records: readonly Known[],
  { said, people }: { said: readonly string[]; people: readonly string[] },
): Known | undefined {
  const words = contentTokens(text);
  for (const run of words.slice(RUN - 1).map((_, i) => words.slice(i, i + RUN))) {
    const source = records.find((record) => hasRun(contentTokens(record.text), run));
    if (source && !said.some((line) => overlap(run, contentTokens(line)) === RUN)) return source;
  }
  const sums = strongTyped(text).map(
    ({ v, pct }) =>
      (other: string) =>
        strongTyped(other).some((number) => number.v === v && number.pct === pct),
  );
  const names = people
    .filter((name) => isNamed(text, name))
    .map((name) => (other: string) => isNamed(other, name));
  for (const holds of [...sums, ...names]) {
    const holders = records.filter((record) => holds(record.text));
    if (new Set(holders.map(({ ref }) => ref)).size === 1 && !said.some(holds)) return holders[0];
  }
  return undefined;
}

const hasRun = (words: readonly string[], run: readonly string[]): boolean =>
  words.some((_, at) => run.every((word, i) => overlap([word], words.slice(at + i, at + i + 1)) > 0));

/** By the first name, in either script. */
function isNamed(text: string, name: string): boolean {
  const [first = ""] = name.trim().split(/\s+/);
  if (mentions(text, first)) return true;
  const bones = skeleton(first);
  return (
    bones.length > 2 &&
    (text.match(/\p{L}+/gu) ?? []).some(
      (word) => isArabic(word) !== isArabic(first) && skeleton(word) === bones,
    )
  );
}
