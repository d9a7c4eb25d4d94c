import { inLanguage, type Language } from "./language.ts";

/** The small words around the minutes; whole sentences stand in the common table. */
const WORDS = {
  languages: {
    en: { ar: "AR", en: "EN", mixed: "AR + EN" },
    ar: { ar: "العربية", en: "الإنجليزية", mixed: "العربية + الإنجليزية" },
  },
  hours: { en: "h", ar: "س" },
  minutes: { en: "min", ar: "د" },
  oneOf: { en: "1 OF", ar: "1 من" },
  /** In the circle of a task without an owner, which has room for two letters or three. */
  everyone: { en: "All", ar: "كل" },
  open: { en: "open", ar: "مفتوحة" },
  speaker: { en: "speaker", ar: "متحدث" },
  speakers: { en: "speakers", ar: "متحدثين" },
};

export const minutesWords = (lang: Language) => inLanguage(WORDS, lang);

/** 41 min, 1 h 52 min; nothing for a meeting without any length. */
export function lengthText(seconds: number, lang: Language): string {
  if (!(seconds > 0)) return "";
  const words = minutesWords(lang);
  const minutes = Math.max(1, Math.round(seconds / 60));
  const rest = `${minutes % 60} ${words.minutes}`;
  return minutes < 60 ? `${minutes} ${words.minutes}` : `${Math.floor(minutes / 60)} ${words.hours} ${rest}`;
}
