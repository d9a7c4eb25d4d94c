import { fold } from "./text-tools.ts";

/** Number words as people write and say them, in both languages. Keys are folded, so that each spelling is found. */

export type NumberWord = {
  /** What it adds: three, twenty. */
  adds?: number;
  /** What it counts in: hundreds, thousands. */
  times?: number;
  /** How many of those it means by itself: «ألفين» are two thousand, and so is «ألفا» unless a number stands before it. */
  alone?: number;
  /** "Thousands" are a number only after another one. */
  isPlural?: boolean;
  /** "The twentieth" is a day, never so many thousands. */
  isOrdinal?: boolean;
  /** A half or a quarter of something. */
  part?: number;
  /** What it means only before hundreds and thousands: «ثمن» is a price, «ثمن آلاف» are eight thousand. */
  before?: number;
  isArabic: boolean;
};

type Meaning = Omit<NumberWord, "isArabic">;

const table = (isArabic: boolean, entries: Record<string, Meaning>) =>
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

/**
 * What is left of three to nine where people say them together with "ten", "hundred" or "thousand": from the Gulf to
 * Egypt each has its own, and nobody has a spelling for them.
 */
const STEMS: [number, string][] = [
  [3, "ثلاث ثلث ثلا ثل تلات تلت تلا تل"],
  [4, "أربع ربع أربا"],
  [5, "خمس خمص"],
  [6, "ست س"],
  [7, "سبع سبا"],
  [8, "ثماني ثمان ثمن ثما تماني تمان تمن تما"],
  [9, "تسع تسا"],
];
const TEEN = "اعشر طعش طعشر تعش تعشر عش عشر طاشر تاشر اشر";
const HUNDRED = "مئة مائة مئت مائت ميا";
const THOUSAND = "آلاف تالاف تلاف لاف";

const joined = (stems: string, endings: string, meaning: Meaning) =>
  stems
    .split(" ")
    .flatMap((stem) =>
      endings.split(" ").map((end) => [fold(stem + end), { ...meaning, isArabic: true }] as const),
    );

const JOINED = STEMS.flatMap(([unit, stems]) => [
  ...joined(stems, TEEN, { adds: 10 + unit }),
  // «سمية» is a name, and «سلف» a loan.
  ...joined(stems.replace(/ س$/, ""), HUNDRED, { adds: 100 * unit }),
  ...joined(stems.replace(/ س$/, ""), THOUSAND, { times: 1000, alone: unit }),
  ...joined(stems, "ت", { before: unit }),
]);

export const NUMBER_WORDS: ReadonlyMap<string, NumberWord> = new Map([
  ...JOINED,
  ...UNITS.split(" ").map((word, adds) => [word, { adds, isArabic: false }] as const),
  ...TENS.split(" ").map((word, i) => [word, { adds: (i + 2) * 10, isArabic: false }] as const),
  ...ORDINALS.split(" ").map((word, i) => [word, { adds: i + 1, isOrdinal: true, isArabic: false }] as const),
  ...AR_ORDINALS.split(" ").map(
    (word, i) => [fold(word), { adds: i + 1, isOrdinal: true, isArabic: true }] as const,
  ),
  ...table(false, {
    fourty: { adds: 40 },
    ninty: { adds: 90 },
    thirtieth: { adds: 30, isOrdinal: true },
    hundred: { times: 100 },
    hundreds: { times: 100, isPlural: true },
    thousand: { times: 1000 },
    "thousands k grand": { times: 1000, isPlural: true },
    lakh: { times: 1e5 },
    lakhs: { times: 1e5, isPlural: true },
    million: { times: 1e6 },
    "millions m mn mln mil": { times: 1e6, isPlural: true },
    crore: { times: 1e7 },
    crores: { times: 1e7, isPlural: true },
    billion: { times: 1e9 },
    "billions bn b": { times: 1e9, isPlural: true },
    trillion: { times: 1e12 },
    half: { part: 1 / 2 },
    quarter: { part: 1 / 4 },
  }),
  ...table(true, {
    صفر: { adds: 0 },
    "واحد واحدة أحد إحدى": { adds: 1 },
    "اثنين اثنان اثنا اثني اثنتين اثنتان اثنتا اثنتي ثنتين ثنين اتنين تنين تنتين": { adds: 2 },
    "ثلاثة ثلاث ثلاتة تلاتة تلات": { adds: 3 },
    "أربعة أربع": { adds: 4 },
    "خمسة خمس": { adds: 5 },
    "ستة ست": { adds: 6 },
    "سبعة سبع": { adds: 7 },
    "ثمانية ثماني ثمان ثمنية تمانية تماني تمان تمنية تمانة": { adds: 8 },
    "تسعة تسع": { adds: 9 },
    "عشرة عشر": { adds: 10 },
    "احدعش احدعشر حدعش حدعشر إحداعش دعش احداشر حداشر": { adds: 11 },
    "اثنعش اثنعشر اثناعش اثناعشر ثنعش ثنعشر اطنعش اطنعشر طنعش اتنعش اتنعشر تنعش اتناعش اتناشر اطناشر تناشر": {
      adds: 12,
    },
    "عشرين عشرون": { adds: 20 },
    "ثلاثين ثلاثون ثلاتين تلاتين": { adds: 30 },
    "أربعين أربعون": { adds: 40 },
    "خمسين خمسون": { adds: 50 },
    "ستين ستون": { adds: 60 },
    "سبعين سبعون": { adds: 70 },
    "ثمانين ثمانون ثمنين تمانين تمنين": { adds: 80 },
    "تسعين تسعون": { adds: 90 },
    "مئة مائة": { times: 100 },
    "مئات ميات": { times: 100, isPlural: true },
    "مئتين مائتين مئتان مائتان مئتا مائتا مئتي مائتي": { adds: 200 },
    ألف: { times: 1000 },
    "آلاف ألوف تلاف تالاف": { times: 1000, isPlural: true },
    "عشرتلاف عشرتالاف": { times: 1000, alone: 10 },
    مليون: { times: 1e6 },
    "ملايين ملاين": { times: 1e6, isPlural: true },
    "مليار بليون": { times: 1e9 },
    "مليارات بلايين": { times: 1e9, isPlural: true },
    "ترليون تريليون": { times: 1e12 },
    "ألفين ألفان ألفا ألفي": { times: 1000, alone: 2 },
    "مليونين مليونان مليونا مليوني": { times: 1e6, alone: 2 },
    "مليارين ملياران مليارا ملياري": { times: 1e9, alone: 2 },
    "نصف نص": { part: 1 / 2 },
    "ثلث تلت": { part: 1 / 3, before: 3 },
    "ثلثين تلتين": { part: 2 / 3 },
    ربع: { part: 1 / 4, before: 4 },
    "ثمن تمن": { before: 8 },
    عشرت: { before: 10 },
    مئت: { before: 100 },
  }),
]);

const folded = (words: string) => new Set(words.split(" ").map((word) => fold(word)));

/** What makes a percentage of the number before it. */
export const PERCENT = folded("% ٪ percent المئة المائة بالمئة بالمائة بلمئة");
/** What stands between the whole part of a number and the rest. */
export const POINT = folded("point فاصلة نقطة بوينت");
/** Several of them make a part: "three quarters". */
export const PARTS: ReadonlyMap<string, number> = new Map(
  [["quarter quarters أرباع تربع ترباع", 1 / 4] as const, ["third thirds أثلاث", 1 / 3] as const].flatMap(
    ([words, part]) => words.split(" ").map((word) => [fold(word), part] as const),
  ),
);
/** After these nobody knows how many: "a few thousand". */
export const VAGUE = folded("few several many couple some كم كام بضع بضعة عدة كذا شوية");
/** Between two numbers that are counted in the same: "forty to fifty thousand". */
export const RANGE = folded("to or – إلى الى أو لـ ل");

export const MONEY = folded(
  "$ € £ riyal riyals rial rials sar sr usd aed egp dollar dollars dirham dirhams pound pounds euro euros dinar dinars " +
    "ريال ريالا ريالات دولار دولارا دولارات درهم درهما دراهم جنيه جنيها جنيهات دينار دينارا دنانير يورو ليرة ليرات",
);
/** What people put between a number and its half: "three hours and a half", «مليون ريال ونص». */
export const MEASURES = new Set([
  ...MONEY,
  ...folded(
    "hour hours day days week weeks month months year years metre metres meter meters kilo kilos ton tons " +
      "ساعة ساعات يوم يوما أيام أسبوع أسابيع شهر شهرا شهور أشهر سنة سنين سنوات متر أمتار كيلو طن",
  ),
]);
/** After a number they make a time of day of it. */
export const CLOCK = folded("am pm o'clock oclock صباحا مساء الصبح العصر الظهر المغرب العشاء الليل");
