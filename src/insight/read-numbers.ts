import { NUMBER_WORDS, type NumberWord, PERCENT, POINT } from "./number-words.ts";
import { remembered } from "./remembered.ts";
import { fold, noMarks } from "./text-tools.ts";

/**
 * Numbers as people say and write them: digits, words, both mixed, halves and percentages, in both languages. A number
 * is a sum of terms, each counted in less than the one before: «مليونين و300 ألف».
 */
export type TypedNumber = {
  v: number;
  pct: boolean;
  /** It begins with digits. */
  digits: boolean;
  /** The folded text after it. */
  rest: string;
};

type Token = Partial<NumberWord> & {
  text: string;
  start: number;
  end: number;
  value?: number;
  /** Written together with "and", or with the article. */
  joins?: boolean;
  the?: boolean;
};
/** What was read, and the place after it. */
type Part = { v: number; next: number };
type Term = Part & { scale: number };

const AND = new Set(["and", "و"]);
const FILLERS = new Set(["a", "of"]);
const SIGNS = new Set(["%", "٪"]);

/** What may be written together with a number word: "and", "so", "with", "for" and the article. */
const PREFIXES = ["و", "ال", "وال", "ب", "ل", "ف", "وب", "ول", "وف", "بال", "لل", "فال", "وبال", "ولل"];

function wordOf(word: string): Partial<Token> | undefined {
  const own = NUMBER_WORDS.get(word);
  if (own || !/^[وفبلا]/.test(word)) return own;
  for (const prefix of PREFIXES) {
    const rest = word.startsWith(prefix) ? word.slice(prefix.length) : "";
    const number = NUMBER_WORDS.get(rest);
    // «لست» is "I am not" far more often than "for six".
    if (number && (rest.length > 2 || rest === "نص" || /^و?(?:ال)?$/.test(prefix)))
      return { ...number, joins: prefix.startsWith("و"), the: /ا?لل?$/.test(prefix) && prefix.length > 1 };
  }
  return undefined;
}

/** Hyphens join words; any other mark ends a number. */
const tokensOf = (text: string): Token[] =>
  [...text.matchAll(/\d+(?:\.\d+)?|\p{L}+|[^\s\p{L}\d\u2010-]|\n/gu)].map(({ 0: word, index }) => ({
    ...(/^\d/.test(word) ? { value: Number(word) } : wordOf(word)),
    text: word,
    start: index,
    end: index + word.length,
  }));

export const typed: (text: string) => readonly TypedNumber[] = remembered((text) => {
  const folded = fold(noMarks(text))
    .replace(/(?<=\d)[,٬](?=\d{3}(?!\d))/g, "")
    .replace(/(?<![\d.])\d{1,3}(?:\.\d{3}){2,}(?![\d.])/g, (grouped) => grouped.replaceAll(".", ""))
    .replace(/(?<=\d)٫(?=\d)/g, ".");
  if (!/[\d\p{L}]/u.test(folded)) return [];
  const tokens = tokensOf(folded);
  const found: TypedNumber[] = [];
  for (let at = 0; at < tokens.length; ) {
    const isSigned = isSignBefore(tokens, at);
    const first = isSigned ? at + 1 : at;
    const number = numberAt(tokens, first);
    if (!number) {
      at++;
      continue;
    }
    const digits = tokens[first]!.value !== undefined;
    const next = isSigned ? number.next : afterPercent(tokens, number.next);
    const pct = isSigned || next > number.next;
    // "One" and «واحد» are words like others.
    if (digits || pct || number.v >= 2)
      found.push({ v: rounded(number.v), pct, digits, rest: folded.slice(tokens[next - 1]!.end) });
    at = next;
  }
  return found;
});

const rounded = (value: number): number => Math.round(value * 1000) / 1000;

/** In Arabic the sign may be written first: «٪20». */
function isSignBefore(tokens: readonly Token[], at: number): boolean {
  const [before, sign, number] = [tokens[at - 1], tokens[at], tokens[at + 1]];
  if (!sign || !SIGNS.has(sign.text) || number?.value === undefined || number.start > sign.end) return false;
  return before?.value === undefined || before.end < sign.start;
}

/** The place after a percentage's word or sign; the same place where there is none. */
function afterPercent(tokens: readonly Token[], at: number): number {
  const [word, next] = [tokens[at]?.text ?? "", tokens[at + 1]?.text ?? ""];
  if (PERCENT.has(word)) return isSignBefore(tokens, at) ? at : at + 1;
  const isTwoWords = word === "per" ? next === "cent" : ["في", "ب", "a"].includes(word) && PERCENT.has(next);
  return isTwoWords ? at + 2 : at;
}

function numberAt(tokens: readonly Token[], first: number): Part | undefined {
  let sum = termAt(tokens, first);
  while (sum && sum.scale > 1) {
    const { v, scale, next }: Term = sum;
    const isAnd = AND.has(tokens[next]?.text ?? "");
    const at = isAnd ? next + 1 : next;
    const term = termAt(tokens, at);
    if (!term || term.scale >= scale || term.v >= scale) break;
    // «ألفين و500» is one sum; "2 million 200 people" are two numbers.
    const isBare = term.scale === 1 && tokens[at]!.value !== undefined;
    if (isBare && !(scale === 1000 && isAnd && tokens[next]!.end === tokens[at]!.start)) break;
    sum = { v: v + term.v, scale: term.scale, next: term.next };
  }
  return sum;
}

const isScale = ({ times = 0 }: Token = {} as Token): boolean => times >= 1000;

/** A count of thousands or more, or a number below. */
function termAt(tokens: readonly Token[], at: number): Term | undefined {
  const first = tokens[at];
  if (!first) return undefined;
  if (first.part) return partOf(tokens, at + 1, first.part);
  const count = countAt(tokens, at);
  if (!count) {
    if (!isScale(first) || first.text.length < 3) return undefined;
    return scaled(tokens, { v: first.alone ?? 1, next: at }, at);
  }
  if (tokens.slice(at, count.next).some(({ isOrdinal }) => isOrdinal)) return { ...count, scale: 1 };
  const half = halfAt(tokens, count.next);
  const scale = tokens[half?.next ?? count.next];
  const isShort = (scale?.text.length ?? 0) < 3;
  if (isScale(scale) && !scale!.joins && !scale!.the && (!isShort || first.value !== undefined))
    return scaled(tokens, { ...count, v: count.v + (half?.v ?? 0) }, half?.next ?? count.next);
  const isWhole = !half || !(half.isAlone || afterPercent(tokens, half.next) > half.next);
  return isWhole ? { ...count, scale: 1 } : { v: count.v + half.v, next: half.next, scale: 1 };
}

/** "Half a million", «ربع المليون», "half a percent". */
function partOf(tokens: readonly Token[], at: number, part: number): Term | undefined {
  let next = at;
  while (FILLERS.has(tokens[next]?.text ?? "")) next++;
  const scale = tokens[next];
  if (isScale(scale) && !scale!.joins)
    return { v: part * scale!.times!, scale: scale!.times!, next: next + 1 };
  return afterPercent(tokens, at) > at ? { v: part, scale: 1, next: at } : undefined;
}

/** So many of what is counted in at this place, with the half of it that may follow: «ثلاثة ملايين ونصف المليون». */
function scaled(tokens: readonly Token[], count: Part, at: number): Term {
  let [scale, next] = [1, at];
  for (; isScale(tokens[next]) && (next === at || !(tokens[next]!.joins || tokens[next]!.alone)); next++)
    scale *= tokens[next]!.times!;
  const half = halfAt(tokens, next);
  const again = half && partOf(tokens, half.next, half.v);
  if (again?.scale === scale) return { v: count.v * scale + again.v, scale, next: again.next };
  if (half?.isAlone && !again) return { v: (count.v + half.v) * scale, scale, next: half.next };
  return { v: count.v * scale, scale, next };
}

/** "And a half", «ونص»; alone it may be half of something else, as in «40 ونص الفريق». */
function halfAt(tokens: readonly Token[], at: number): (Part & { isAlone: boolean }) | undefined {
  const isAnd = AND.has(tokens[at]?.text ?? "");
  const isA = isAnd && tokens[at + 1]?.text === "a";
  const place = at + Number(isAnd) + Number(isA);
  const half = tokens[place];
  if (!half?.part || half.the || !(isAnd || half.joins)) return undefined;
  const after = tokens[place + 1]?.text ?? "";
  const isAlone = half.isArabic ? !after.startsWith("ال") : isA && after !== "of";
  return { v: half.part, next: place + 1, isAlone };
}

/** A number below a thousand, or one in digits, with what follows its point. */
function countAt(tokens: readonly Token[], at: number): Part | undefined {
  const { value } = tokens[at]!;
  const isHundreds = tokens[at + 1]?.times === 100 && !tokens[at + 1]!.the && !tokens[at + 1]!.joins;
  const digits = value !== undefined && {
    v: value * (isHundreds ? 100 : 1),
    next: at + (isHundreds ? 2 : 1),
  };
  const whole = digits || spokenAt(tokens, at);
  if (!whole || !POINT.has(tokens[whole.next]?.text ?? "")) return whole;
  // "Point two five", one figure after the other, or "point twenty five".
  let [decimals, next] = ["", whole.next + 1];
  for (let part = decimalsAt(tokens, next); part; part = part.v < 10 ? decimalsAt(tokens, next) : undefined) {
    decimals += part.v;
    next = part.next;
  }
  return /^\d+$/.test(decimals) ? { v: whole.v + Number(`0.${decimals}`), next } : whole;
}

function decimalsAt(tokens: readonly Token[], at: number): Part | undefined {
  const value = tokens[at]?.value;
  return value === undefined ? spokenAt(tokens, at) : { v: value, next: at + 1 };
}

/** "Three hundred and twenty five", «ثلاثمئة وخمسة وعشرين». */
function spokenAt(tokens: readonly Token[], first: number): Part | undefined {
  let [v, next] = [0, first];
  for (;;) {
    const isAnd = next > first && AND.has(tokens[next]?.text ?? "");
    const at = isAnd ? next + 1 : next;
    const word = tokens[at];
    const joins = next > first && (isAnd || word?.joins === true);
    if (word?.times === 100 && (next === first || (v < 100 && !joins && !word.the))) v = (v || 1) * 100;
    else if (word?.adds !== undefined && (next === first || follows(v, word as NumberWord, joins)))
      v += word.adds;
    else return next > first ? { v, next } : undefined;
    next = at + 1;
  }
}

/** Whether a word goes on with a number: English says "twenty five", Arabic «خمسة وعشرين», and "five six" are two. */
function follows(v: number, { adds = 0, isArabic }: NumberWord, joins: boolean): boolean {
  const low = v % 100;
  if (low === 0) return adds < 100;
  if (isArabic) return low < 10 && (joins ? adds >= 20 && adds < 100 : adds === 10);
  return low >= 20 && low % 10 === 0 && adds > 0 && adds < 10 && !joins;
}
