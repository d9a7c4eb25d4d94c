import type { Language } from "../../words/language.ts";
import { minutesWords } from "../../words/minutes.ts";
import { minutesOf } from "../../words/safeguards.ts";

/** A count with its thousands apart: 1,234. */
export const fmtN = (n: number): string => String(n).replace(/\B(?=(\d{3})+$)/g, ",");

/** A recording's length in the lists: 112 min. Nothing before there is one. */
export const inMinutes = (seconds: number, lang: Language): string =>
  seconds > 0 ? `${minutesOf(seconds)} ${minutesWords(lang).minutes}` : "";

export function countText(count: number, lang: Language): string {
  if (lang !== "ar") return count === 1 ? "1 meeting" : `${fmtN(count)} meetings`;
  if (count === 1) return "اجتماع واحد";
  if (count === 2) return "اجتماعان";
  return count >= 3 && count <= 10 ? `${count} اجتماعات` : `${fmtN(count)} اجتماع`;
}
