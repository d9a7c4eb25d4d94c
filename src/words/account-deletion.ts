import type { Language } from "./language.ts";

/** Why somebody deletes their account. */
const REASONS = {
  not_useful: { en: "It did not help in my meetings", ar: "لم يفدني في اجتماعاتي" },
  accuracy: {
    en: "The transcript or minutes were inaccurate",
    ar: "لم يكن التفريغ النصي أو المحضر دقيقًا",
  },
  hard_to_use: { en: "The app is difficult to use", ar: "التطبيق صعب الاستخدام" },
  privacy: { en: "I have privacy concerns", ar: "لدي مخاوف بشأن الخصوصية" },
  other_tool: { en: "I use another app", ar: "أستخدم تطبيقًا آخر" },
  just_trying: { en: "I was only trying the app", ar: "كنت أجرّب التطبيق فقط" },
  other: { en: "Another reason", ar: "سبب آخر" },
};

export const DELETE_REASON_COPY = {
  title: { en: "Why do you want to delete your account?", ar: "لماذا تريد حذف حسابك؟" },
  subtitle: {
    en: "Your answer is optional. It helps us improve and is stored without your name or any link to you.",
    ar: "الإجابة اختيارية. تساعدنا إجابتك على التحسين، وتُحفظ دون اسمك أو أي رابط يربطها بك.",
  },
  skip: { en: "Skip", ar: "تخطي" },
  continue: { en: "Continue", ar: "متابعة" },
  reason: (code: keyof typeof REASONS, lang: Language): string => REASONS[code][lang],
};

/** What goes from the server, as the confirmation lists it. In English: the common table has the Arabic. */
export const DELETED_WITH_ACCOUNT = [
  "Your account and its Apple or Google sign-in",
  "Your meetings, transcripts, minutes and follow-ups on the server",
  "Your writing style and rewrite settings",
  "Every device signed in to this account, including the iPhone keyboard",
] as const;
