import { type InLanguage, inLanguage, type Language } from "./language.ts";

/**
 * The capsule at the foot of the app window: it stands for a meeting that records, is paused, is being finished, or was left
 * unfinished.
 */
const WORDS = {
  recording: { en: "Recording", ar: "جارٍ التسجيل" },
  paused: { en: "Paused", ar: "متوقف مؤقتًا" },
  finishing: { en: "Writing the minutes…", ar: "جارٍ إعداد المحضر…" },
  pending: {
    en: (n: number) => `Audio pieces to transcribe: ${n}`,
    ar: (n: number) => `الأجزاء المتبقية للتحويل إلى نص: ${n}`,
  },
  recoveredTitle: { en: "Unfinished meeting", ar: "اجتماع لم يكتمل" },
  recoveredBody: {
    en: "Recording stopped before the meeting was ended. What was recorded is kept.",
    ar: "توقف التسجيل قبل إنهاء الاجتماع، وما سُجّل محفوظ.",
  },
  open: { en: "Return to the meeting", ar: "العودة إلى الاجتماع" },
  pause: { en: "Pause", ar: "إيقاف مؤقت" },
  resume: { en: "Resume", ar: "استئناف" },
  continue: { en: "Continue", ar: "متابعة" },
  endAndWrite: { en: "End and prepare minutes", ar: "إنهاء الاجتماع وإعداد المحضر" },
  trayRecording: {
    en: (time: string) => `Recording · ${time}`,
    ar: (time: string) => `جارٍ التسجيل · ${time}`,
  },
};

type CapsuleWords = InLanguage<typeof WORDS>;

export const capsuleWords = (lang?: Language): CapsuleWords => inLanguage(WORDS, lang);
