import { numbers } from "./numbers.ts";
import { remembered } from "./remembered.ts";
import { contentTokens, fold, foldedSet, isArabic, overlap, skeleton } from "./text-tools.ts";

/** A number, and the thing that it counts. */
export type NumberUse = { v: number; pct: boolean; noun: string | null };

const PCT_WORD = foldedSet("% ٪ percent per cent بالمئة بالمائة المئة المائة بالمية مئوية");
const NUM_DET = foldedSet("those these them our their your its his her هذه هؤلاء تلك أولئك");
const NUM_AND = new Set(["and", "و"]);

export const numberUses: (text: string) => readonly NumberUse[] = remembered((text) => {
  const words: string[] = text.match(/[\p{L}\p{N}\p{M}.,٫٬%٪]+/gu) ?? [];
  const plain = (at: number) => fold(words[at]).replace(/[.,]+$/, "");
  const isNumeric = (at: number) => {
    const word = words[at];
    return word !== undefined && (/\p{Nd}/u.test(word) || numbers(word).length > 0);
  };
  const uses: NumberUse[] = [];
  for (let at = 0; at < words.length; at++) {
    if (!isNumeric(at)) continue;
    let end = at + 1;
    while (isNumeric(end) || (NUM_AND.has(plain(end)) && isNumeric(end + 1))) end++;
    const number = words.slice(at, end).join(" ");

    let next = end;
    while (PCT_WORD.has(plain(next)) || (plain(next) === "في" && PCT_WORD.has(plain(next + 1)))) next++;
    const pct = next > end || /[%٪]$/.test(number);
    const noun = countedFrom(next);
    uses.push(...numbers(number).map((v) => ({ v, pct, noun })));
    at = end - 1;
  }
  return uses;

  function countedFrom(first: number): string | null {
    for (let at = first; at < first + 3 && at < words.length && !isNumeric(at); at++) {
      const noun = NUM_DET.has(plain(at)) ? undefined : contentTokens(words[at]!)[0];
      if (noun) return noun;
    }
    return null;
  }
});

/** One word and its plural, which Arabic may form inside the word. */
export function sameNoun(a: string, b: string): boolean {
  if (overlap([a], [b]) > 0) return true;
  const bones = skeleton(a);
  return isArabic(a) && isArabic(b) && bones.length >= 2 && bones === skeleton(b);
}

/** Whether every number of a quote stands in a text and counts the same thing there. */
export function numbersAgree(quote: string, text: string): boolean {
  const heard = numberUses(text);
  return numberUses(quote).every(({ v, pct, noun }) => {
    const same = heard.filter((use) => use.v === v && use.pct === pct);
    if (!noun) return same.length > 0;
    return same.some((use) =>
      use.noun ? sameNoun(noun, use.noun) : contentTokens(text).some((word) => sameNoun(noun, word)),
    );
  });
}
