import { fill, type Language } from "./language.ts";

/** What the live screen and the minutes say about a decision that an earlier meeting already knew. */
export const DM = {
  priorLinked: { en: "Earlier decision · {date}, {title}", ar: "قرار سابق · {date}، {title}" },
  priorWhere: { en: "{date} · {title}", ar: "{date} · {title}" },
  relReaffirmed: { en: "Repeats an earlier decision", ar: "يكرّر قرارًا سابقًا" },
  relChanged: { en: "Changes an earlier decision", ar: "يعدّل قرارًا سابقًا" },
  relReversed: { en: "Overturns an earlier decision", ar: "ينقض قرارًا سابقًا" },
  priorWas: { en: "Previously: {text}", ar: "سابقًا: {text}" },
  priorPossible: { en: "May relate to an earlier decision", ar: "قد يرتبط بقرار سابق" },
  possibleA11yHint: {
    en: "This link is uncertain; tap to open the earlier meeting’s minutes.",
    ar: "الربط غير مؤكّد؛ اضغط لفتح محضر الاجتماع السابق.",
  },
  notSame: { en: "Not the same decision", ar: "ليس القرار نفسه" },
  notSameDone: { en: "Link to the earlier decision removed", ar: "أُزيل الربط بالقرار السابق" },
  undo: { en: "Undo", ar: "تراجع" },
  unlinking: { en: "Removing link", ar: "جارٍ إزالة الربط" },
  unlinkOffline: {
    en: "No internet connection. The link will be removed when the connection returns.",
    ar: "لا يوجد اتصال بالإنترنت. سيُزال الربط عند عودة الاتصال.",
  },
  unlinkFailed: { en: "Link not removed. Try again.", ar: "تعذّرت إزالة الربط. يُرجى المحاولة مرة أخرى." },
  earlierGone: { en: "The earlier meeting is no longer available.", ar: "لم يعد الاجتماع السابق متاحًا" },
  minutesReaffirmed: {
    en: "Repeats an earlier decision · {date}, {title}",
    ar: "يكرّر قرارًا سابقًا · {date}، {title}",
  },
  minutesChanged: {
    en: "Changes an earlier decision · {date}, {title}",
    ar: "يعدّل قرارًا سابقًا · {date}، {title}",
  },
  minutesReversed: {
    en: "Overturns an earlier decision · {date}, {title}",
    ar: "ينقض قرارًا سابقًا · {date}، {title}",
  },
  minutesPossible: {
    en: "May relate to an earlier decision · {date}, {title}",
    ar: "قد يرتبط بقرار سابق · {date}، {title}",
  },
  openEarlier: { en: "Open the earlier meeting’s minutes", ar: "فتح محضر الاجتماع السابق" },
  moreOptions: { en: "Earlier decision link options", ar: "خيارات الربط بالقرار السابق" },
  untitledEarlier: { en: "Untitled meeting", ar: "اجتماع بلا عنوان" },
};

export type DecisionMemoryWord = keyof typeof DM;

/** One of these words with the earlier meeting's date and title, or the earlier decision's text, in its place. */
export const dm = (
  key: DecisionMemoryWord,
  lang: Language,
  values: { date?: string; title?: string; text?: string } = {},
): string => fill(DM[key][lang], values);
