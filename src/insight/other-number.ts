import { withoutWhoSaid } from "./cues.ts";
import { type Token, tokensOf } from "./number-tokens.ts";
import { sameNoun, sameThing } from "./number-uses.ts";
import { MONEY, PERCENT, POINT } from "./number-words.ts";
import { contradiction } from "./numbers.ts";
import { typed } from "./read-numbers.ts";
import { remembered } from "./remembered.ts";
import { foldedSet, isArabic } from "./text-tools.ts";

/**
 * Words that a sentence may have or lack and still say the same. All others count: with "are", "if", "was", "they" or "of the"
 * a number is a part, a condition, the past or somebody else's.
 */
const ADDS_NOTHING = foldedSet(`
  a an the and so okay ok well yes yeah right then i we our us will ll re s is of in for to at on
  و ال في ل ب على أن احنا نحن لنا له لها لهم خلاص طيب يعني صح راح إيه`);

const saysMore = ({ text }: Token): boolean =>
  /\p{L}/u.test(text) && !ADDS_NOTHING.has(text) && !MONEY.has(text) && !PERCENT.has(text);

/** Figures and number words, and what may stand among them: "two point five per cent". */
const isOfNumber = (token: Token): boolean =>
  token.value !== undefined ||
  token.isArabic !== undefined ||
  token.text === "per" ||
  POINT.has(token.text) ||
  !saysMore(token);

/** What a sentence says besides its number and what that is paid or measured in. */
const besides = remembered((text: string): readonly string[] => {
  const { text: folded, tokens } = tokensOf(text);
  const end = folded.length - (typed(text)[0]?.rest.length ?? 0);
  const upToEnd = tokens.filter((token) => token.end <= end);
  // Only the end of a number is known: it begins after the last word that can't be of one.
  const before = upToEnd.slice(0, upToEnd.findLastIndex((token) => !isOfNumber(token)) + 1);
  const after = tokens.filter((token) => token.start >= end);
  const words = [...before, ...after].filter(saysMore).map((token) => token.text);
  // «شهرًا» is «شهر».
  return words.map((word) => word.replace(/(?<=[\u0600-\u06FF]{3})ا$/, ""));
});

/** "Opening" is "open", but "opened" tells of the past. */
const present = (word: string): string => word.replace(/(?:ing|e?s|e)$/, "");

const isSameWord = (a: string, b: string): boolean =>
  a === b || (isArabic(a) ? sameNoun(a, b) : present(a) === present(b));

const covers = (words: readonly string[], others: readonly string[]): boolean =>
  others.every((other) => words.some((word) => isSameWord(word, other)));

/** "Thirty of the branches". */
const isPart = (text: string): boolean => /^\s*(?:of|من)(?!\p{L})/u.test(typed(text)[0]?.rest ?? "");

/**
 * Whether a record and what was said are one sentence but for the number. Twice as many or half of it are rather a joke, a part
 * or counted by another measure.
 */
export function saysOtherNumber(record: string, line: string): boolean {
  const said = withoutWhoSaid(line);
  const {
    conflict,
    said: [now = 0],
    recorded: [old = 0],
  } = contradiction(record, said);
  if (!conflict || typed(record).length > 1 || typed(said).length > 1) return false;
  if (now >= old * 2 || old >= now * 2 || isPart(said) || sameThing(record, said) === false) return false;
  const [kept, heard] = [besides(record), besides(said)];
  return kept.length > 0 && covers(kept, heard) && covers(heard, kept);
}
