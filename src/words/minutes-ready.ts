import { inLanguage, type Language } from "./language.ts";

/** The notification that a meeting's minutes are written. */
const MINUTES_READY = {
  title: { en: "Minutes ready", ar: "المحضر جاهز" },
  ready: { en: "Minutes are ready.", ar: "المحضر جاهز." },
  click: { en: "Click to open.", ar: "انقر لفتحه." },
  open: { en: "Open Kavo to view your minutes.", ar: "يمكنك فتح «كافو» لعرض محضر الاجتماع." },
} as const;

export const minutesReadyWords = (lang?: Language) => inLanguage(MINUTES_READY, lang);
