/** The draft of a short message about a meeting, which the person sends to the others. */
export const RECAP = {
  arabic: { en: "Arabic", ar: "العربية" },
  english: { en: "English", ar: "الإنجليزية" },
  title: { en: "Recap", ar: "ملخص الاجتماع" },
  language: { en: "Recap language", ar: "لغة الملخص" },
  draftEmail: { en: "Draft email", ar: "إعداد بريد" },
  again: { en: "Regenerate recap", ar: "إعادة إنشاء الملخص" },
  notReady: {
    en: "The recap can be drafted once the minutes are ready.",
    ar: "يمكن إعداد الملخص بعد اكتمال إعداد المحضر.",
  },
  failed: { en: "Couldn't draft the recap.", ar: "تعذّر إعداد الملخص." },
  offline: {
    en: "You're offline. Connect to draft the recap.",
    ar: "لا يوجد اتصال بالإنترنت. يُرجى الاتصال لإعداد الملخص.",
  },
  unavailable: { en: "A recap isn't available for this meeting.", ar: "الملخص غير متاح لهذا الاجتماع." },
  drafting: { en: "Drafting the recap…", ar: "جارٍ إعداد الملخص…" },
  basis: { en: "Based on the meeting minutes.", ar: "استنادًا إلى محضر الاجتماع." },
};
