import { remembered } from "./remembered.ts";
import { fold, isArabic } from "./text-tools.ts";

/** The Arabic letters of each consonant; long vowels, ع and hamza are written in too many ways to count. */
const CONSONANTS = new Map(
  Object.entries({
    b: "بپ",
    t: "تثط",
    j: "جغگ",
    h: "حه",
    x: "خ",
    d: "دض",
    r: "ر",
    z: "زظذ",
    s: "سص",
    c: "ش",
    f: "فڤ",
    k: "قك",
    l: "ل",
    m: "م",
    n: "ن",
  }).flatMap(([consonant, letters]) => [...letters].map((letter) => [letter, consonant] as const)),
);

/** The consonants of one word, the same for a name in Arabic and in Latin letters. */
export const skeleton: (word: string) => string = remembered((word) => {
  const folded = fold(word);
  const consonants = isArabic(folded)
    ? [...folded].map((letter) => CONSONANTS.get(letter) ?? "").join("")
    : latinConsonants(folded);
  return consonants.replace(/(.)\1+/g, "$1").replace(/h$/, "");
});

/** The capital stands for the sound of "sh" until each "c" has become a "k". */
const latinConsonants = (word: string): string =>
  word
    .replaceAll("kh", "x")
    .replace(/sh|ch/g, "C")
    .replaceAll("th", "t")
    .replaceAll("dh", "d")
    .replaceAll("gh", "j")
    .replaceAll("ph", "f")
    .replace(/[qc]/g, "k")
    .replaceAll("C", "c")
    .replaceAll("g", "j")
    .replaceAll("v", "f")
    .replaceAll("p", "b")
    .replace(/[^bcdfhjklmnrstxz]/g, "");
