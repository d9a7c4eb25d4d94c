import { arabicShare } from "../base/arabic-share.ts";
import type { LanguageRules } from "./language-rules.ts";
import type { WhisperAnswer } from "./types.ts";

export type LiveLanguages = Pick<LanguageRules, "liveLangs" | "primaryLang" | "fixedLang">;

/** The engine recognised an accepted language, and is sure enough of it. */
export function isKnown({ lang, p }: WhisperAnswer, accepted: readonly string[]): boolean {
  return accepted.includes(lang) && p >= 0.6;
}

/** The language a piece is in: the locked one, the one heard, else the one whose letters whisper wrote. */
export function pickLang(answer: WhisperAnswer, rules: LiveLanguages): { lang: string; sure: boolean } {
  const fixed = rules.fixedLang();
  if (fixed) return { lang: fixed, sure: true };
  const accepted = rules.liveLangs();
  if (isKnown(answer, accepted)) return { lang: answer.lang, sure: true };
  const share = arabicShare(answer.text);
  if (share > 0.6 && accepted.includes("ar")) return { lang: "ar", sure: false };
  if (share < 0.1 && /[a-z]{2}/i.test(answer.text) && accepted.includes("en"))
    return { lang: "en", sure: false };
  return { lang: accepted.includes(answer.lang) ? answer.lang : rules.primaryLang(), sure: false };
}
