import { inLanguage, type Language } from "./language.ts";

/** The words of exported minutes. The English ones are a fixed format: other programs read them. */
const WORDS = {
  untitled: { en: "Untitled meeting", ar: "اجتماع بلا عنوان" },
  date: { en: "Date", ar: "التاريخ" },
  duration: { en: "Duration", ar: "المدة" },
  language: { en: "Language", ar: "اللغة" },
  org: { en: "Org", ar: "الجهة" },
  topic: { en: "Topic", ar: "الموضوع" },
  tags: { en: "Tags", ar: "الوسوم" },
  decisions: { en: "Decisions", ar: "القرارات" },
  summary: { en: "Summary", ar: "الملخص" },
  actions: { en: "Action Items", ar: "المهام والمسؤولون عنها" },
  attendees: { en: "Attendees", ar: "الحضور" },
  topics: { en: "Topics Discussed", ar: "المواضيع" },
  outcome: { en: "Outcome", ar: "النتيجة" },
  risks: { en: "Risks & Open Questions", ar: "المخاطر والأسئلة المفتوحة" },
  followup: { en: "Follow-up", ar: "للمتابعة" },
  due: { en: "due", ar: "مستحق" },
  unsorted: { en: "Unsorted", ar: "بدون جهة" },
  languages: {
    en: { ar: "Arabic", en: "English", mixed: "Arabic + English" },
    ar: { ar: "العربية", en: "الإنجليزية", mixed: "العربية + الإنجليزية" },
  },
  kinds: {
    en: { ask: "Question", check: "Check", better: "Advice", loose: "Sharpen", link: "Earlier" },
    ar: { ask: "سؤال", check: "تحقّق", better: "نصيحة", loose: "توضيح", link: "سابقًا" },
  },
  priorities: {
    en: { High: "High", Medium: "Medium", Low: "Low" },
    ar: { High: "مرتفعة", Medium: "متوسطة", Low: "منخفضة" },
  },
  units: { en: { h: "h", min: "min", s: "s" }, ar: { h: "س", min: "د", s: "ث" } },
};

export const exportWords = (lang: Language) => inLanguage(WORDS, lang);
