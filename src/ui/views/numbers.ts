import type { Language } from "../../words/language.ts";

/** A count with its thousands apart: 1,234. */
export const fmtN = (n: number): string => String(n).replace(/\B(?=(\d{3})+$)/g, ",");

/** The length of a recording in whole minutes; nothing before there is one. */
export function lengthText(seconds: number, lang: Language): string {
  if (seconds <= 0) return "";
  return `${Math.max(1, Math.round(seconds / 60))} ${lang === "ar" ? "د" : "min"}`;
}

export function countText(count: number, lang: Language): string {
  if (lang !== "ar") return count === 1 ? "1 meeting" : `${fmtN(count)} meetings`;
  if (count === 1) return "اجتماع واحد";
  if (count === 2) return "اجتماعان";
  return count >= 3 && count <= 10 ? `${count} اجتماعات` : `${fmtN(count)} اجتماع`;
}
