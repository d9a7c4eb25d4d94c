import { fold } from "./text-tools.ts";

/** Number words as people write and say them, in both languages. Keys are folded, so that each spelling is found. */

export type NumberWord = {
  /** What it adds: three, twenty. */
  adds?: number;
  /** What it counts in: hundreds, thousands. */
  times?: number;
  /** How many of those it means by itself: «ألفين» are two thousand, and so is «ألفا» unless a number stands before it. */
  alone?: number;
  /** "The twentieth" is a day, never so many thousands. */
  isOrdinal?: boolean;
  /** A half or a quarter of something. */
  part?: number;
  isArabic: boolean;
};

const table = (isArabic: boolean, entries: Record<string, Omit<NumberWord, "isArabic">>) =>
  Object.entries(entries).flatMap(([words, meaning]) =>
    words.split(" ").map((word) => [fold(word), { ...meaning, isArabic }] as const),
  );

const UNITS =
  "zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen " +
  "seventeen eighteen nineteen";
const TENS = "twenty thirty forty fifty sixty seventy eighty ninety";
/** Days of a month. "Second" is missing: in "a forty second film" it is a time. */
const ORDINALS =
  "first - third fourth fifth sixth seventh eighth ninth tenth eleventh twelfth thirteenth fourteenth fifteenth " +
  "sixteenth seventeenth eighteenth nineteenth twentieth";
const AR_ORDINALS = "حادي ثاني ثالث رابع خامس سادس سابع ثامن تاسع عاشر";

export const NUMBER_WORDS: ReadonlyMap<string, NumberWord> = new Map([
  ...UNITS.split(" ").map((word, adds) => [word, { adds, isArabic: false }] as const),
  ...TENS.split(" ").map((word, i) => [word, { adds: (i + 2) * 10, isArabic: false }] as const),
  ...ORDINALS.split(" ").map((word, i) => [word, { adds: i + 1, isOrdinal: true, isArabic: false }] as const),
  ...AR_ORDINALS.split(" ").map(
    (word, i) => [fold(word), { adds: i + 1, isOrdinal: true, isArabic: true }] as const,
  ),
  ...table(false, {
    thirtieth: { adds: 30, isOrdinal: true },
    hundred: { times: 100 },
    "thousand k": { times: 1000 },
    "million millions m mn": { times: 1e6 },
    "billion billions bn b": { times: 1e9 },
    half: { part: 0.5 },
    quarter: { part: 0.25 },
  }),
  ...table(true, {
    "واحد واحدة أحد إحدى": { adds: 1 },
    "اثنين اثنان اثنا اثني اثنتين ثنتين": { adds: 2 },
    "ثلاثة ثلاث تلات": { adds: 3 },
    "أربعة أربع": { adds: 4 },
    "خمسة خمس": { adds: 5 },
    "ستة ست": { adds: 6 },
    "سبعة سبع": { adds: 7 },
    "ثمانية ثماني ثمان": { adds: 8 },
    "تسعة تسع": { adds: 9 },
    "عشرة عشر": { adds: 10 },
    "احدعش حدعش": { adds: 11 },
    "اطنعش اثنعش ثنعش": { adds: 12 },
    "ثلاثطعش ثلطعش": { adds: 13 },
    "اربعطعش ربعطعش": { adds: 14 },
    "خمسطعش خمستعش": { adds: 15 },
    "ستطعش سطعش": { adds: 16 },
    سبعطعش: { adds: 17 },
    "ثمنطعش ثمانطعش": { adds: 18 },
    تسعطعش: { adds: 19 },
    "عشرين عشرون": { adds: 20 },
    "ثلاثين ثلاثون تلاتين": { adds: 30 },
    "أربعين أربعون": { adds: 40 },
    "خمسين خمسون": { adds: 50 },
    "ستين ستون": { adds: 60 },
    "سبعين سبعون": { adds: 70 },
    "ثمانين ثمانون": { adds: 80 },
    "تسعين تسعون": { adds: 90 },
    "مئة مائة": { times: 100 },
    "مئتين مائتين مئتان مائتان مئتا مائتا مئتي مائتي": { adds: 200 },
    "ثلاثمئة ثلاثمائة ثلثمية": { adds: 300 },
    "أربعمئة أربعمائة": { adds: 400 },
    "خمسمئة خمسمائة": { adds: 500 },
    "ستمئة ستمائة": { adds: 600 },
    "سبعمئة سبعمائة": { adds: 700 },
    "ثمانمئة ثمانمائة ثمنمية": { adds: 800 },
    "تسعمئة تسعمائة": { adds: 900 },
    "ألف آلاف": { times: 1000 },
    "مليون ملايين": { times: 1e6 },
    "مليار مليارات": { times: 1e9 },
    "ألفين ألفان ألفا ألفي": { times: 1000, alone: 2 },
    "مليونين مليونان مليونا مليوني": { times: 1e6, alone: 2 },
    "مليارين ملياران مليارا ملياري": { times: 1e9, alone: 2 },
    "نصف نص": { part: 0.5 },
    ربع: { part: 0.25 },
  }),
]);

/** What makes a percentage of the number before it. */
export const PERCENT = new Set(
  ["%", "٪", "percent", "المئة", "المائة", "بالمئة", "بالمائة"].map((word) => fold(word)),
);
/** What stands between the whole part of a number and the rest. */
export const POINT = new Set(["point", "فاصلة"].map((word) => fold(word)));
