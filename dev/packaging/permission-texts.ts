import type { Language } from "../../src/words/language.ts";

type Permission = `NS${string}UsageDescription`;
export type PermissionTexts = Record<Permission, string>;

/** What macOS says when it asks the person, by the name under which it looks for the text. */
const TEXTS: Record<Permission, Record<Language, string>> = {
  NSMicrophoneUsageDescription: {
    en: "Kavo records your side of the meetings that you start.",
    ar: "يسجّل «كافو» صوتك في الاجتماعات التي تبدؤها.",
  },
  NSAudioCaptureUsageDescription: {
    en: "Kavo records the other side of a call: the sound that your computer plays while a meeting runs.",
    ar: "يسجّل «كافو» صوت الطرف الآخر في المكالمة، أي ما يشغّله جهازك أثناء الاجتماع.",
  },
  // Older systems look for the first name, macOS 14 and later for the second.
  NSCalendarsUsageDescription: {
    en: "Kavo names a meeting after the event in your calendar.",
    ar: "يسمّي «كافو» الاجتماع باسم الموعد المسجّل في تقويمك.",
  },
  NSCalendarsFullAccessUsageDescription: {
    en: "Kavo names a meeting after the event in your calendar.",
    ar: "يسمّي «كافو» الاجتماع باسم الموعد المسجّل في تقويمك.",
  },
};

export const permissionTexts = (lang: Language): PermissionTexts =>
  Object.fromEntries(Object.entries(TEXTS).map(([name, text]) => [name, text[lang]]));

/** The texts of one language as macOS reads them, from a folder named after it. */
export function infoStrings(texts: Record<string, string>): string {
  return Object.entries(texts)
    .map(([name, text]) => `${name} = ${JSON.stringify(text)};\n`)
    .join("");
}
