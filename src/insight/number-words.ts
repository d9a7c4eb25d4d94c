import { fold } from "./text-tools.ts";

/** Number words as people write and say them. Keys are folded, so that each spelling is found. */

const table = (entries: Record<string, number>): ReadonlyMap<string, number> =>
  new Map(
    Object.entries(entries).flatMap(([words, value]) =>
      words.split(" ").map((word) => [fold(word), value] as const),
    ),
  );

export const EN_NUM: ReadonlyMap<string, number> = new Map([
  ...(
    "zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen " +
    "seventeen eighteen nineteen"
  )
    .split(" ")
    .map((word, value) => [word, value] as const),
  ..."twenty thirty forty fifty sixty seventy eighty ninety"
    .split(" ")
    .map((word, i) => [word, (i + 2) * 10] as const),
]);

export const EN_MULT = table({
  hundred: 100,
  "thousand k": 1000,
  "million millions m mn": 1e6,
  "billion billions bn b": 1e9,
});

export const AR_NUM = table({
  نصف: 0.5,
  "واحد واحده احد احدي": 1,
  "اثنين اثنان اثنا اثني اثنتين ثنتين": 2,
  "ثلاثه ثلاث": 3,
  "اربعه اربع": 4,
  "خمسه خمس": 5,
  "سته ست": 6,
  "سبعه سبع": 7,
  "ثمانيه ثماني ثمان": 8,
  "تسعه تسع": 9,
  "عشره عشر": 10,
  "عشرين عشرون": 20,
  "ثلاثين ثلاثون": 30,
  "اربعين اربعون": 40,
  "خمسين خمسون": 50,
  "ستين ستون": 60,
  "سبعين سبعون": 70,
  "ثمانين ثمانون": 80,
  "تسعين تسعون": 90,
  "مئتين مائتين ميتين مئتان": 200,
  "ثلاثمئه ثلاثمائه": 300,
  "اربعمئه اربعمائه": 400,
  "خمسمئه خمسمائه": 500,
  "ستمئه ستمائه": 600,
  "سبعمئه سبعمائه": 700,
  "ثمانمئه ثمانمائه": 800,
  "تسعمئه تسعمائه": 900,
});

export const AR_MULT = table({
  "مئه مائه ميه": 100,
  "الف الاف": 1000,
  "مليون ملايين": 1e6,
  "مليار مليارات": 1e9,
});

export const AR_DUAL = table({ "الفين الفان": 2000, "مليونين مليونان": 2e6, مليارين: 2e9 });

/** What people say in the Gulf, and the written form that the tables above know. */
const SPOKEN = {
  "احدي عشر": "احدعش حدعش",
  "اثني عشر": "اطنعش اثنعش ثنعش",
  "ثلاثه عشر": "ثلاثطعش ثلطعش",
  "اربعه عشر": "اربعطعش ربعطعش",
  "خمسه عشر": "خمسطعش خمستعش",
  "سته عشر": "ستطعش سطعش",
  "سبعه عشر": "سبعطعش",
  "ثمانيه عشر": "ثمنطعش ثمانطعش",
  "تسعه عشر": "تسعطعش",
  مائه: "ميه",
  مئتين: "ميتين",
  ثلاثمائه: "ثلاثميه ثلثميه",
  اربعمائه: "اربعميه",
  خمسمائه: "خمسميه",
  ستمائه: "ستميه",
  سبعمائه: "سبعميه",
  ثمانمائه: "ثمنميه ثمانميه",
  تسعمائه: "تسعميه",
  ثلاثين: "تلاتين",
  ثلاث: "تلات",
};
export const NUMMAP: ReadonlyMap<string, string> = new Map(
  Object.entries(SPOKEN).flatMap(([written, spoken]) =>
    spoken.split(" ").map((word) => [fold(word), fold(written)] as const),
  ),
);
