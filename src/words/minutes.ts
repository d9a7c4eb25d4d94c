import { inLanguage, type Language } from "./language.ts";
import { minutesOf } from "./safeguards.ts";

/** The small words around numbers, languages and names in the minutes. */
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
  const minutes = minutesOf(seconds);
  const rest = `${minutes % 60} ${words.minutes}`;
  return minutes < 60 ? `${minutes} ${words.minutes}` : `${Math.floor(minutes / 60)} ${words.hours} ${rest}`;
}

/** Headings, buttons and notes of the minutes. */
export const MINUTES = {
  choose: { en: "Choose a meeting from Today.", ar: "اختر اجتماعًا من اجتماعات اليوم." },
  decisions: { en: "Decisions", ar: "القرارات" },
  decisionsLabel: { en: "DECISIONS", ar: "القرارات" },
  decisionLabel: { en: "DECISION", ar: "قرار" },
  decision: { en: "Decision", ar: "قرار" },
  summary: { en: "Summary", ar: "الملخص" },
  tasks: { en: "Who does what", ar: "المهام والمسؤولون عنها" },
  allDone: { en: "all done", ar: "اكتملت جميعها" },
  noDue: { en: "No due date", ar: "دون تاريخ استحقاق" },
  high: { en: "HIGH", ar: "مرتفعة" },
  attendees: { en: "Attendees", ar: "الحضور" },
  topics: { en: "Topics discussed", ar: "المواضيع التي نوقشت" },
  risks: { en: "Risks & open questions", ar: "المخاطر والأسئلة المفتوحة" },
  followUp: { en: "Follow up", ar: "للمتابعة" },
  tags: { en: "Tags", ar: "الوسوم" },
  whoSpoke: { en: "Who spoke", ar: "المتحدثون" },
  outcome: { en: "Outcome", ar: "النتيجة" },
  nothingNoted: { en: "Nothing more was noted on this topic.", ar: "لم يُدوَّن شيء آخر حول هذا الموضوع." },
  unsorted: { en: "Unsorted", ar: "بدون جهة" },
  transcript: { en: "Open transcript", ar: "فتح نص الاجتماع" },
  copyMinutes: { en: "Copy minutes", ar: "نسخ المحضر" },
  export: { en: "Export", ar: "تصدير" },
  finish: { en: "Finish and write minutes", ar: "إكمال الاجتماع وإعداد المحضر" },
  regenerate: { en: "Regenerate", ar: "إعادة الإنشاء" },
  organisation: { en: "Organisation", ar: "الجهة" },
  keepLocal: { en: "Keep on this computer", ar: "الاحتفاظ به على هذا الحاسب" },
  allow: { en: "Allow", ar: "السماح" },
  generateAnyway: { en: "Generate anyway", ar: "الإنشاء على أي حال" },
  notAllowed: { en: "Company policy does not allow it to be sent.", ar: "لا تسمح سياسة الشركة بإرساله." },
  guestReady: { en: "Your minutes are ready", ar: "محضرك جاهز" },
  guestLimit: { en: "Guest meetings end after 5 minutes", ar: "تنتهي اجتماعات الضيوف بعد 5 دقائق" },
  guestMaking: {
    en: "Your minutes are being prepared. Sign in to keep them.",
    ar: "جارٍ إعداد محضرك. سجّل الدخول للاحتفاظ به.",
  },
  guestSignIn: {
    en: "Sign in to keep this meeting and record without a time limit.",
    ar: "سجّل الدخول للاحتفاظ بهذا الاجتماع والتسجيل دون حد زمني.",
  },
};

/**
 * Why minutes aren't written yet:
 * - cloud: the organisation hasn't said whether its meetings may be sent to the server
 * - local: it has said no
 * - unsorted: the meeting belongs to no organisation
 */
export const PENDING = {
  cloud: {
    en: "These minutes are waiting for your answer: may this organisation's meeting text be processed to write them? Settings › Privacy says how your data is handled.",
    ar: "هذا المحضر بانتظار إجابتك: هل يجوز معالجة نص اجتماعات هذه الجهة لإعداده؟ توضّح الإعدادات › الخصوصية كيفية التعامل مع بياناتك.",
  },
  local: {
    en: "This organisation keeps meeting text on this computer, so minutes were not generated on the server.",
    ar: "تحتفظ هذه الجهة بنص الاجتماع على هذا الحاسب، لذلك لم يُعَدّ المحضر على الخادم.",
  },
  unsorted: {
    en: "File this meeting under an organisation to get minutes",
    ar: "تصنيف الاجتماع ضمن جهة لإعداد المحضر",
  },
} as const;
