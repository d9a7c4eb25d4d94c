import { arabicShare } from "../../base/arabic-share.ts";
import { skeleton } from "./consonants.ts";
import { strong } from "./number-conflict.ts";
import { typed } from "./read-numbers.ts";
import { contentTokens, fold, isArabic, noMarks, overlap } from "./text-tools.ts";

/** Tells whether a live card rests on what was said or recorded: one with a number from nowhere is never shown. */

/** An item's numbers that its evidence lacks. A soft one may only be written otherwise. */
export function missingNumbers(
  item: string,
  ...corpus: readonly string[]
): { hard: number[]; soft: number[] } {
  const missing = typed(item.replace(/\b\d{4}-\d{2}-\d{2}\b/g, " ")).filter(
    ({ v }) => !corpus.some((text) => typed(text).some((known) => known.v === v)),
  );
  return {
    hard: missing.filter(({ v }) => strong(v)).map(({ v }) => v),
    soft: missing.filter(({ v, digits }) => !strong(v) && digits).map(({ v }) => v),
  };
}

/** "drop": the item has no ground in what was said. "flag": it may have one, only written otherwise. */
export type Evidence = { verdict: "ok" | "flag" | "drop"; why: "number" | "words" | "" };

/** Whether an item's numbers and words stand in the lines near it; `all` gives every text it may rest on. */
export function evidence(item: string, near: string, all: () => readonly string[]): Evidence {
  const missing = missingNumbers(item, near);
  if (missing.hard.length > 0) {
    const nowhere = missingNumbers(item, ...all()).hard.length > 0;
    return { verdict: nowhere ? "drop" : "flag", why: "number" };
  }
  const [words, heard] = [contentTokens(item), contentTokens(near)];
  if (words.length === 0) return { verdict: "flag", why: "words" };
  if (overlap(words, heard) === 0)
    return { verdict: inOtherScript(item, near) ? "flag" : "drop", why: "words" };
  return missing.soft.length > 0 ? { verdict: "flag", why: "number" } : { verdict: "ok", why: "" };
}

/** Without a common word two texts may still say the same, one in Arabic and one in Latin letters. */
function inOtherScript(item: string, near: string): boolean {
  const share = arabicShare(fold(noMarks(near)));
  if (Math.abs(arabicShare(fold(item)) - share) > 0.4 || (share > 0.1 && share < 0.9)) return true;
  const heard = contentTokens(near).map((word) => ({ arabic: isArabic(word), bones: skeleton(word) }));
  return contentTokens(item).some((word) => {
    const bones = skeleton(word);
    return (
      bones.length >= 3 && heard.some((other) => other.bones === bones && other.arabic !== isArabic(word))
    );
  });
}
