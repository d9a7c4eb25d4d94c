import { localDay } from "../../src/base/local-time.ts";
import { MONTHS, WEEKDAYS } from "../../src/words/dates.ts";

/** A date that somebody named, and where in the text. */
type DueDate = { day: string; start: number; end: number };

/** One way of naming a date; the last groups of its pattern are handed over. */
type Form = [pattern: RegExp, day: (today: Date, ...groups: string[]) => Date | undefined];

/** Finds a date such as "by next Friday" or "قبل يوم الخميس", with the words that lead to it. */
export function findDue(text: string, today: Date): DueDate | undefined {
  const folded = fold(text);
  for (const [pattern, dayOf] of FORMS) {
    const match = folded.match(pattern);
    const day = match && dayOf(today, ...match.slice(1));
    if (day)
      return { day: localDay(day.getTime()), start: match.index!, end: match.index! + match[0].length };
  }
  return undefined;
}

/** One spelling for letters that are often mixed up. Each stays one letter, so that positions hold. */
export function fold(text: string): string {
  return text
    .toLowerCase()
    .replace(/[أإآ]/g, "ا")
    .replace(/ى/g, "ي")
    .replace(/[٠-٩]/g, (digit) => String(digit.charCodeAt(0) - 0x660));
}

const oneOf = (words: readonly string[]) =>
  [...words]
    .map(fold)
    .sort((a, b) => b.length - a.length)
    .join("|");
const indexIn = (words: readonly string[], word: string) => words.map(fold).indexOf(word);

const ONES = "first second third fourth fifth sixth seventh eighth ninth".split(" ");
const ORDINALS = [
  ...ONES,
  ..."tenth eleventh twelfth thirteenth fourteenth fifteenth sixteenth seventeenth eighteenth nineteenth".split(
    " ",
  ),
  "twentieth",
  ...ONES.map((one) => `twenty ${one}`),
  "thirtieth",
  "thirty first",
];

/** Of the Arabic ordinals only "the first" is known. */
const numberOf = (word: string) => Number(word) || indexIn(ORDINALS, word) + 1 || 1;

/** The next such day of the year, today included. */
function dayOfYear(today: Date, day: string, month: number, year?: string): Date {
  const date = new Date(Number(year) || today.getFullYear(), month, numberOf(day));
  if (!year && date < startOfDay(today)) date.setFullYear(date.getFullYear() + 1);
  return date;
}

const startOfDay = (date: Date) => new Date(date.getFullYear(), date.getMonth(), date.getDate());
const plus = (date: Date, days: number) =>
  new Date(date.getFullYear(), date.getMonth(), date.getDate() + days);

/** Days until a weekday: from 1 to 7. */
const ahead = (today: Date, weekday: number) => ((weekday - today.getDay() + 6) % 7) + 1;
/** The days left of a week that begins on Monday. */
const restOfWeek = (today: Date) => (7 - today.getDay()) % 7;

const EN = "(?:\\b(?:by|before|until|on|for) )?(?:the )?";
const AR = "(?:(?<!\\p{L})(?:قبل|بحلول|حتي|في|بعد) )?(?:يوم )?";
const DAY = `(\\d{1,2}|${oneOf(ORDINALS)})(?:st|nd|rd|th)?`;
const YEAR = "(?:,? (\\d{4}))?";
const form = (lead: string, rest: string) => new RegExp(`${lead}(?<!\\p{L})${rest}(?!\\p{L})`, "u");

const FORMS: Form[] = [
  [
    form(EN, `${DAY} (?:of )?(${oneOf(MONTHS.en)})${YEAR}`),
    (today, day, month, year) => dayOfYear(today, day!, indexIn(MONTHS.en, month!), year),
  ],
  [
    form(EN, `(${oneOf(MONTHS.en)}) (?:the )?${DAY}${YEAR}`),
    (today, month, day, year) => dayOfYear(today, day!, indexIn(MONTHS.en, month!), year),
  ],
  [
    // The Friday of the week that follows, not the one that comes first.
    form(EN, `next (${oneOf(WEEKDAYS.en)})`),
    (today, weekday) => plus(today, restOfWeek(today) + (indexIn(WEEKDAYS.en, weekday!) || 7)),
  ],
  [
    form(EN, `(?:this |coming )?(${oneOf(WEEKDAYS.en)})`),
    (today, weekday) => plus(today, ahead(today, indexIn(WEEKDAYS.en, weekday!))),
  ],
  [form(EN, "(?:today|tonight|end of (?:the )?day)"), (today) => today],
  [form(EN, "tomorrow"), (today) => plus(today, 1)],
  [form(EN, "next week"), (today) => plus(today, restOfWeek(today) + 7)],
  [form(EN, "(?:this|end of (?:the|this)) week"), (today) => plus(today, restOfWeek(today))],
  [
    form(AR, `(\\d{1,2}|اول) (?:من )?(?:شهر )?(${oneOf(MONTHS.ar)})${YEAR}`),
    (today, day, month, year) => dayOfYear(today, day!, indexIn(MONTHS.ar, month!), year),
  ],
  [
    form(AR, `(${oneOf(WEEKDAYS.ar)}|الاثنين)(?: (?:القادم|المقبل)ة?)?`),
    (today, weekday) => plus(today, ahead(today, weekday === "الاثنين" ? 1 : indexIn(WEEKDAYS.ar, weekday!))),
  ],
  [form(AR, "اليوم"), (today) => today],
  [form(AR, "غدا?\\p{M}*"), (today) => plus(today, 1)],
  [form(AR, "الاسبوع (?:القادم|المقبل)"), (today) => plus(today, restOfWeek(today) + 7)],
  [form(AR, "(?:هذا|نهاية) الاسبوع"), (today) => plus(today, restOfWeek(today))],
];
