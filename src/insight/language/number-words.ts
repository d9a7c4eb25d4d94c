import type { Language } from "../../words/language.ts";
import { fold, foldedSet } from "./text-tools.ts";

/** Number words as people write and say them, in both languages. Keys are folded, so that each spelling is found. */

export type NumberWord = {
  /** What it adds: three, twenty. */
  adds?: number;
  /** What it counts in: hundreds, thousands. With `adds` it says how many of them: «ألفين» are two thousand. */
  times?: number;
  /** A half or a quarter of something. */
  part?: number;
  isArabic: boolean;
};

const table = (language: Language, entries: Record<string, Omit<NumberWord, "isArabic">>) =>
  Object.entries(entries).flatMap(([words, meaning]) =>
    words.split(" ").map((word) => [fold(word), { ...meaning, isArabic: language === "ar" }] as const),
  );

const counted = (language: Language, words: string, first: number, step = 1) =>
  words
    .split(" ")
    .map((word, i) => [fold(word), { adds: first + i * step, isArabic: language === "ar" }] as const);

/**
 * The short forms of three to nine before "ten" and "hundred": people from the Gulf to Egypt say them differently, and
 * no spelling is fixed.
 */
const STEMS = ["ثلاث ثلث تلات تلت", "أربع ربع", "خمس", "ست س", "سبع", "ثماني ثمان ثمن تمان تمن", "تسع"];
const TEEN = "طعش طعشر تعش تعشر طاشر تاشر";
const HUNDRED = "مئة مائة مئت";

const joined = STEMS.flatMap((stems, i) =>
  stems.split(" ").flatMap((stem) => [
    ...TEEN.split(" ").map((end) => [fold(stem + end), { adds: 13 + i, isArabic: true }] as const),
    // «سمية» is a name.
    ...(stem.length > 1 ? HUNDRED.split(" ") : []).map(
      (end) => [fold(stem + end), { adds: 100 * (3 + i), isArabic: true }] as const,
    ),
  ]),
);

export const NUMBER_WORDS: ReadonlyMap<string, NumberWord> = new Map<string, NumberWord>([
  ...joined,
  ...counted(
    "en",
    "zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen " +
      "eighteen nineteen",
    0,
  ),
  ...counted("en", "twenty thirty forty fifty sixty seventy eighty ninety", 20, 10),
  // Days of a month. "Second" is missing: in "a forty second film" it is a time.
  ...counted(
    "en",
    "third fourth fifth sixth seventh eighth ninth tenth eleventh twelfth thirteenth fourteenth fifteenth sixteenth " +
      "seventeenth eighteenth nineteenth twentieth",
    3,
  ),
  ...counted("ar", "حادي ثاني ثالث رابع خامس سادس سابع ثامن تاسع عاشر", 1),
  ...table("en", {
    thirtieth: { adds: 30 },
    hundred: { times: 100 },
    "thousand grand": { times: 1000 },
    "million millions mn": { times: 1e6 },
    "billion billions bn": { times: 1e9 },
    half: { part: 1 / 2 },
    "quarter quarters": { part: 1 / 4 },
  }),
  ...table("ar", {
    "واحد واحدة أحد إحدى": { adds: 1 },
    "اثنين اثنان اثنا اثني اثنتين ثنتين ثنين": { adds: 2 },
    "ثلاثة ثلاث تلاتة تلات": { adds: 3 },
    "أربعة أربع": { adds: 4 },
    "خمسة خمس": { adds: 5 },
    "ستة ست": { adds: 6 },
    "سبعة سبع": { adds: 7 },
    "ثمانية ثماني ثمان ثمنية تمانية": { adds: 8 },
    "تسعة تسع": { adds: 9 },
    "عشرة عشر": { adds: 10 },
    "احدعش حدعش احداشر حداشر": { adds: 11 },
    "اثنعش ثنعش اطنعش اتناشر اطناشر": { adds: 12 },
    "عشرين عشرون": { adds: 20 },
    "ثلاثين ثلاثون تلاتين": { adds: 30 },
    "أربعين أربعون": { adds: 40 },
    "خمسين خمسون": { adds: 50 },
    "ستين ستون": { adds: 60 },
    "سبعين سبعون": { adds: 70 },
    "ثمانين ثمانون ثمنين تمانين": { adds: 80 },
    "تسعين تسعون": { adds: 90 },
    "مئتين مائتين مئتان مائتان مئتا مئتي": { adds: 200 },
    "مئة مائة": { times: 100 },
    "ألف ألفا آلاف تلاف تالاف": { times: 1000 },
    "مليون مليونا ملايين": { times: 1e6 },
    "مليار مليارا مليارات": { times: 1e9 },
    "ألفين ألفان ألفي": { adds: 2, times: 1000 },
    "مليونين مليونان مليوني": { adds: 2, times: 1e6 },
    "مليارين ملياران": { adds: 2, times: 1e9 },
    "نصف نص": { part: 1 / 2 },
    "ربع أرباع": { part: 1 / 4 },
  }),
]);

/** What stands between the whole part of a number and the rest. */
export const POINT = foldedSet("point فاصلة");

/** Units of money, time and size: they don't tell what is counted. */
export const MEASURES = foldedSet(
  "riyal riyals sar usd aed dollar dollars dirham dirhams pound pounds euro euros " +
    "hour hours day days week weeks month months year years metre metres meter meters kilo kilos ton tons " +
    "ريال ريالا ريالات دولار دولارا دولارات درهم دراهم جنيه يورو " +
    "ساعة ساعات يوم يوما أيام أسبوع أسابيع شهر شهرا شهور أشهر سنة سنين سنوات متر أمتار كيلو طن",
);
