import { mentions, tellsOfLeaving } from "./cues.ts";
import type { MemoryRecord } from "./live-memory.ts";
import { strongTyped } from "./numbers.ts";
import { remembered } from "./remembered.ts";
import { isSameName } from "./same-name.ts";
import { contentTokens, fold, isArabic, overlap } from "./text-tools.ts";
import { topicWords } from "./topic-words.ts";

/**
 * The record whose unsaid words a live card has without naming it: the model had it before it, and others may read the
 * minutes of a running meeting, too. Told by a run of words; by a person or a sum that only the record's meeting knows,
 * or that somebody leaves; and by a word that only this meeting has, beside another one or beside a person of whom the
 * record speaks. One common word is no sign.
 */
export function unsaidSource(
  text: string,
  records: readonly MemoryRecord[],
  { said, people }: { said: readonly string[]; people: readonly string[] },
): MemoryRecord | undefined {
  // An item is about what was said last.
  const isSaid = (holds: Sign) => said.findLast(holds) !== undefined;
  for (const { words, isIn } of runsOf(text)) {
    const source = records.find((record) => isIn(record.text));
    if (source && !isSaid((line) => overlap(words, contentTokens(line)) === words.length)) return source;
  }
  const isSecret = (holds: Sign) =>
    new Set(records.filter((record) => holds(record.text)).map(({ ref }) => ref)).size === 1 &&
    !isSaid(holds);
  const sums = strongTyped(text).map(
    ({ v, pct }): Sign =>
      (other) =>
        strongTyped(other).some((number) => number.v === v && number.pct === pct),
  );
  const named = people
    .filter((name) => isNamed(text, name))
    .map(
      (name): Sign =>
        (other) =>
          isNamed(other, name),
    );
  const words = topicWords(text)
    .map(
      (word): Sign =>
        (other) =>
          overlap([word], contentTokens(other)) > 0,
    )
    .filter(isSecret);
  const leaves: Sign = (other) => tellsOfLeaving(other) && named.some((holds) => holds(other));
  const alone = [...sums, ...named, leaves].filter((holds) => holds(text) && isSecret(holds));
  return records.find((record) => {
    const meeting = records.filter(({ ref }) => ref === record.ref);
    const has = (signs: readonly Sign[]) =>
      signs.filter((holds) => meeting.some((one) => holds(one.text))).length;
    const isIn = [...alone, ...words].some((holds) => holds(record.text));
    return isIn && (has(alone) > 0 || has(words) > 1 || has(named) > 0);
  });
}

/** Whether a text has something that an item has, too. */
type Sign = (text: string) => boolean;

type Run = { words: readonly string[]; isIn(text: string): boolean };

/** Three telling words in a row, or four or five as they stand with two telling ones among them. */
function runsOf(text: string): Run[] {
  const telling = contentTokens(text);
  const all = wordsIn(text);
  const rows = (list: readonly string[], length: number) =>
    list.slice(length - 1).map((_, i) => list.slice(i, i + length));
  return [
    ...rows(telling, 3).map((words) => ({
      words,
      isIn: (other: string) =>
        rows(contentTokens(other), 3).some((row) => row.every((word, i) => overlap([word], [words[i]!]) > 0)),
    })),
    ...[...rows(all, 4), ...rows(all, 5)]
      .map((row) => ({ row: ` ${row.join(" ")} `, words: contentTokens(row.join(" ")) }))
      .filter(({ words }) => words.length > 1)
      .map(({ row, words }) => ({
        words,
        isIn: (other: string) => ` ${wordsIn(other).join(" ")} `.includes(row),
      })),
  ];
}

const wordsIn = remembered((text) => fold(text).match(/[\p{L}\p{N}]+/gu) ?? []);

/** By the first name, in either script. */
function isNamed(text: string, name: string): boolean {
  const [first = ""] = name.trim().split(/\s+/);
  if (mentions(text, first)) return true;
  return (text.match(/\p{L}+/gu) ?? []).some((word) => {
    if (isArabic(word) === isArabic(first)) return false;
    return isArabic(word) ? isSameName(word, first) : /^\p{Lu}/u.test(word) && isSameName(first, word);
  });
}
