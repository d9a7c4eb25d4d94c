import { remembered } from "./remembered.ts";
import { fold, isArabic } from "./text-tools.ts";

/** One name in Arabic and in Latin letters, by its sounds. */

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
    : latinSounds(folded).replace(/[aiu]/g, "");
  return consonants.replace(/(.)\1+/g, "$1").replace(/h$/, "");
});

const VOWELS = new Map(
  Object.entries({ a: "اأآىة", i: "ي", u: "و" }).flatMap(([vowel, letters]) =>
    [...letters].map((letter) => [letter, vowel] as const),
  ),
);

/**
 * Where few consonants are left, the long vowels, which Arabic writes, must be there, too: «سارة» is Sara, and «سر»
 * isn't. An Arabic word may begin with one that is written together with it.
 */
export function isSameName(arabic: string, latin: string): boolean {
  const bones = skeleton(latin);
  if (bones.length > 2 && bones === skeleton(arabic)) return true;
  const sounds = latinSounds(fold(latin));
  return [arabic, arabic.replace(/^[وفلب](?=.{3})/, "")].some((word) => spokenAs(word).test(sounds));
}

/** What a word in Arabic letters may be in Latin ones: short vowels aren't written, nor always the sound of ع. */
const spokenAs = remembered((word: string): RegExp => {
  const letters = [...word.normalize("NFC").replace(/[\u064B-\u065F\u0640]/g, "")];
  const sounds = letters.map((letter, i) => {
    const vowel = VOWELS.get(letter);
    // «إيمان» begins with one sound.
    if (i === 0 && /[اأآإع]/.test(letter)) return VOWELS.has(letters[1] ?? "") ? "" : "[aiu]+";
    if (vowel) return `[aiu]*${vowel}`;
    return /[عءإئؤ]/.test(letter) ? "" : `${CONSONANTS.get(letter) ?? "-"}+`;
  });
  const isOpen = VOWELS.has(letters.at(-1) ?? "");
  return new RegExp(`^${sounds.join("[aiu]*")}${isOpen ? "[aiu]*h?" : ""}$`);
});

/** The capital stands for the sound of "sh" until each "c" has become a "k". */
const latinSounds = (word: string): string =>
  word
    .replace(/^e|ee/g, "i")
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
    .replace(/e/g, "a")
    .replace(/y/g, "i")
    .replace(/[ow]/g, "u")
    .replace(/[^abcdfhijklmnrstuxz]/g, "");
