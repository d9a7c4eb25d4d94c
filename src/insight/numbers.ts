import { AR_DUAL, AR_MULT, AR_NUM, EN_MULT, EN_NUM, NUMMAP } from "./number-words.ts";
import { remembered } from "./remembered.ts";
import { fold, noMarks } from "./text-tools.ts";

/** Numbers as people say and write them: digits, words, multipliers, halves, percentages, in both languages. */

export type ReadNumber = {
  v: number;
  /** Its phrase began with digits. */
  digits: boolean;
};
export type TypedNumber = { v: number; pct: boolean };

/** The value of an Arabic word, also behind "and" and the article. */
function arabicWord(token: string): { table: "number" | "dual" | "multiplier"; value: number } | null {
  for (const prefix of ["", "و", "ال", "وال"]) {
    if (!token.startsWith(prefix)) continue;
    const word = token.slice(prefix.length);
    const number = AR_NUM.get(word);
    if (number !== undefined) return { table: "number", value: number };
    const multiplier = AR_MULT.get(word);
    if (multiplier !== undefined) return { table: "multiplier", value: multiplier };
    const dual = AR_DUAL.get(word);
    if (dual !== undefined) return { table: "dual", value: dual };
  }
  return null;
}

const isNumberWord = (token: string | undefined): boolean =>
  token !== undefined && (EN_NUM.has(token) || EN_MULT.has(token) || arabicWord(token) !== null);

const JOINERS = new Set(["and", "و", "a"]);

const blank = () => ({ total: 0, cur: 0, open: false, digits: false, mult: false, lastMult: 0 });

/** The numbers of a text in its order. Alone, "one" and "half" are no numbers, unless `lone` asks for them. */
function read(text: string, lone: boolean): ReadNumber[] {
  const found: ReadNumber[] = [];
  let phrase = blank();
  const flush = () => {
    const v = phrase.total + phrase.cur;
    if (phrase.open && (phrase.digits || phrase.mult || v >= 2 || lone))
      found.push({ v, digits: phrase.digits });
    phrase = blank();
  };
  const add = (value: number) => {
    if (phrase.digits && !phrase.mult) flush();
    phrase.cur += value;
    phrase.open = true;
  };
  const multiply = (by: number) => {
    if (by === 100) phrase.cur = (phrase.cur || 1) * 100;
    else {
      phrase.total += (phrase.cur || 1) * by;
      phrase.cur = 0;
      phrase.lastMult = by;
    }
    phrase.open = phrase.mult = true;
  };

  const tokens = prepared(text).match(/\d+(?:\.\d+)?|\p{L}+/gu) ?? [];
  /** The figures of "300 thousand" after "2 million". */
  const isRest = (i: number) => {
    const by = EN_MULT.get(tokens[i + 1] ?? "") ?? AR_MULT.get(tokens[i + 1] ?? "") ?? 0;
    return /^\d/.test(tokens[i] ?? "") && phrase.cur === 0 && by >= 1000 && by < phrase.lastMult;
  };
  for (const [i, token] of tokens.entries()) {
    const english = EN_NUM.get(token);
    const by = EN_MULT.get(token);
    const arabic = arabicWord(token);
    if (isRest(i)) phrase.cur = Number(token);
    else if (/^\d/.test(token)) {
      flush();
      phrase = { ...blank(), cur: Number(token), open: true, digits: true };
    } else if (english !== undefined) add(english);
    // "k" and "m" count only right after a figure.
    else if (by !== undefined && (token.length > 2 || (phrase.open && phrase.digits && phrase.cur !== 0)))
      multiply(by);
    else if (arabic?.value === 0.5 && phrase.lastMult) phrase.total += phrase.lastMult / 2;
    else if (arabic?.table === "number") add(arabic.value);
    else if (arabic?.table === "dual") {
      phrase.total += arabic.value;
      phrase.open = phrase.mult = true;
      phrase.lastMult = arabic.value / 2;
    } else if (arabic) multiply(arabic.value);
    else if (!(JOINERS.has(token) && phrase.open && (isNumberWord(tokens[i + 1]) || isRest(i + 1)))) flush();
  }
  flush();
  return found;
}

const prepared = (text: string): string =>
  fold(noMarks(text))
    .replace(/(?<=\d)[,٬](?=\d{3}(?!\d))/g, "")
    .replace(/(?<=\d)٫(?=\d)/g, ".");

export const numbersOf: (text: string) => readonly ReadNumber[] = remembered((text) => read(text, false));

/** A folded text with spoken number words in their written form. */
export const normNumbers: (text: string) => string = remembered((text) =>
  fold(text).replace(/\p{L}+/gu, (word) => {
    for (const prefix of ["", "و", "ب", "ال", "وال"]) {
      const written = word.startsWith(prefix) && NUMMAP.get(word.slice(prefix.length));
      if (written) return prefix + written;
    }
    return word;
  }),
);

/** A number word behind "with" or "so", which no other reading knows. */
const unPrefix = (text: string): string =>
  text.replace(/(?<!\p{L})(وب|ب|وف|ف)(\p{L}{3,})/gu, (whole, _prefix, rest: string) =>
    read(whole, false).length === 0 && read(rest, false).length > 0 ? rest : whole,
  );

const phrase = (words: string) => new RegExp(`(?<!\\p{L})(?:${words})(?!\\p{L})`, "gu");
const LARGE = [
  ["مليون", "million", 1e6],
  ["مليار", "billion", 1e9],
] as const;
const FRACTIONS: [RegExp, number][] = [
  ...LARGE.flatMap(([arabic, english, value]): [RegExp, number][] => [
    [phrase(`نصف? (?:ال)?${arabic}`), value / 2],
    [phrase(`ربع (?:ال)?${arabic}`), value / 4],
    [phrase(`${arabic} ?و ?نصف?(?: ال${arabic})?`), value * 1.5],
    [phrase(`${arabic}(?:ين|ان) ?و ?نصف?`), value * 2.5],
    [phrase(`half (?:a )?${english}`), value / 2],
    [phrase(`quarter (?:of )?(?:a )?${english}`), value / 4],
    [phrase(`(?:(?:a|one) )?${english} and a half`), value * 1.5],
  ]),
  [phrase("الف ?و ?نصف?"), 1500],
  [phrase("الف(?:ين|ان) ?و ?نصف?"), 2500],
];

export function norm(text: string): string {
  return FRACTIONS.reduce(
    (normal, [words, value]) => normal.replace(words, ` ${value} `),
    unPrefix(normNumbers(text)),
  );
}

const plain = (text: string, lone = false): number[] => read(norm(text), lone).map(({ v }) => v);

const SCALES = new Map<string, number>([
  ...LARGE.flatMap(([arabic, english, value]) => [[arabic, value] as const, [english, value] as const]),
  ["ألف", 1000],
  ["الف", 1000],
  ["thousand", 1000],
]);
const SCALE = [...SCALES.keys()].join("|");
const PCT_AR = "(?:بال|ب ال|في ال|ال)(?:مية|ميه|مئة|مئه|مائة|مائه)(?!\\p{L})";
const PCT_EN = "per ?cent(?!\\p{L})|[%٪]";

/** What follows the whole part of a decimal number; a percentage stays to be read as one. */
const POINT = new RegExp(
  `(?<!\\p{L})(?:point|فاصلة|فاصله)\\s+([\\p{L}\\p{N}]+)(?:\\s+(${SCALE})(?!\\p{L})|(?=\\s*(?:${PCT_AR}|${PCT_EN})))`,
  "gu",
);
const HALF = new RegExp(
  `(?<!\\p{L})(?:(${SCALE})\\s*(?:و ?|and a )(?:نصف?|half)(?!\\p{L})|` +
    `(?:و ?نصف?|and a half)(?:\\s+(${SCALE})(?!\\p{L})|(?=\\s*(?:${PCT_AR}|${PCT_EN}))))`,
  "gu",
);

/** "Fourteen point five million" and "two and a half million" in digits. */
function decimals(text: string): string {
  const pointed = joined(text, POINT, (whole, [, word, scale]) => {
    const tenths = plain(word!, true)[0];
    if (tenths === undefined || !Number.isInteger(tenths)) return null;
    return (whole + tenths / 10 ** String(tenths).length) * (SCALES.get(scale ?? "") ?? 1);
  });
  return joined(pointed, HALF, (whole, [, scale, after]) =>
    whole < 1000 ? (whole + 0.5) * (SCALES.get(scale ?? after ?? "") ?? 1) : null,
  );
}

/** Replaces each tail, together with the number right before it, by the number that both make. */
function joined(
  text: string,
  tail: RegExp,
  make: (whole: number, tail: RegExpExecArray) => number | null,
): string {
  let [made, end] = ["", 0];
  for (const match of text.matchAll(tail)) {
    const before = text.slice(end, match.index);
    const whole = lastNumber(before);
    const value = whole && make(whole.value, match);
    if (!whole || value === null) continue;
    made += `${before.slice(0, whole.start)} ${Math.round(value! * 1000) / 1000} `;
    end = match.index + match[0].length;
  }
  return made + text.slice(end);
}

/** The number that ends a text, of up to six words, and where it starts. */
function lastNumber(text: string): { value: number; start: number } | null {
  const words = [...text.matchAll(/\S+/g)].slice(-6);
  const isNumber = (word: string | undefined) => word !== undefined && plain(word, true).length > 0;
  if (!isNumber(words.at(-1)?.[0])) return null;
  for (const word of words) {
    if (!isNumber(word[0])) continue;
    const values = plain(text.slice(word.index), true);
    if (values.length === 1) return { value: values[0]!, start: word.index };
  }
  return null;
}

/** Stands for each percent sign and word while a text is read. */
const MARK = " qpctq ";
const PERCENT = new RegExp(`(?<!\\p{L})(?:${PCT_AR}|per ?cent(?!\\p{L}))|[%٪]`, "giu");

/** The numbers of a text in its order, percentages told from amounts. */
export const typed: (text: string) => readonly TypedNumber[] = remembered((text) => {
  const parts = decimals(text.replace(/(?<=\d),(?=\d{3}\b)/g, ""))
    .replace(PERCENT, MARK)
    .split(MARK);
  return parts.flatMap((part, i) => {
    const values = plain(part);
    const last = i < parts.length - 1 ? values.length - 1 : -1;
    return values.map((v, at) => ({ v, pct: at === last }));
  });
});

export const numbers = (text: string): number[] => typed(text).map(({ v }) => v);

/** Whole numbers under this are too common to compare. */
export const SMALL = 13;
export const isYear = (value: number): boolean => Number.isInteger(value) && value >= 1900 && value <= 2100;

/** A number that can tell two statements apart. */
export const strong = (value: number): boolean =>
  !isYear(value) && (value >= SMALL || !Number.isInteger(value));

export const strongTyped: (text: string) => readonly TypedNumber[] = remembered((text) =>
  typed(text).filter(({ v, pct }) => (pct ? v > 0 : strong(v))),
);

export type Contradiction = {
  conflict: boolean;
  said: number[];
  recorded: number[];
  type: "pct" | "amount" | null;
};

/** Whether a record and what was said give different numbers. A percentage is never compared with an amount. */
export function contradiction(record: string, said: string): Contradiction {
  const [old, now] = [strongTyped(record), strongTyped(said)];
  if (old.length === 0 || now.length === 0) return agreement(old, now);
  const values = (list: readonly TypedNumber[], pct: boolean) => [
    ...new Set(list.filter((number) => number.pct === pct).map(({ v }) => v)),
  ];
  for (const type of ["pct", "amount"] as const) {
    const [a, b] = [values(old, type === "pct"), values(now, type === "pct")];
    // With only one side holding a value of its own, the other repeats part of it.
    if (a.some((v) => !b.includes(v)) && b.some((v) => !a.includes(v)))
      return { conflict: true, said: b, recorded: a, type };
  }
  return agreement(old, now);
}

const agreement = (old: readonly TypedNumber[], now: readonly TypedNumber[]): Contradiction => ({
  conflict: false,
  said: now.map(({ v }) => v),
  recorded: old.map(({ v }) => v),
  type: null,
});
