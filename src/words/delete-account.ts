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

/** What goes from the server, as the confirmation lists it. */
export const DELETED_WITH_ACCOUNT = [
  {
    en: "Your account and its Apple or Google sign-in",
    ar: "حسابك وربطه بتسجيل الدخول باستخدام Apple أو Google",
  },
  {
    en: "Your meetings, transcripts, minutes and follow-ups on the server",
    ar: "اجتماعاتك ونصوص الاجتماعات ومحاضرها ومتابعاتها على الخادم",
  },
  { en: "Your writing style and rewrite settings", ar: "أسلوبك في الكتابة وإعدادات إعادة الصياغة" },
  {
    en: "Every device signed in to this account, including the iPhone keyboard",
    ar: "كل جهاز مسجّل الدخول إلى هذا الحساب، بما في ذلك لوحة مفاتيح iPhone",
  },
] as const;

/** The confirmation. */
export const DELETE_ACCOUNT = {
  title: { en: "Delete your account?", ar: "هل تريد حذف حسابك؟" },
  deletes: {
    en: "This deletes, at once and from our servers:",
    ar: "سيؤدي ذلك إلى حذف ما يلي فورًا من خوادمنا:",
  },
  organisations: {
    en: "An organisation you belong to stays for its other members; only your membership is removed.",
    ar: "تبقى الجهة التي تنتمي إليها متاحة لأعضائها الآخرين؛ وتُزال عضويتك فقط.",
  },
  localStays: {
    en: "Recordings and minutes on this computer are not deleted.",
    ar: "لا تُحذف التسجيلات والمحاضر الموجودة على هذا الحاسب.",
  },
  forGood: { en: "This cannot be undone.", ar: "لا يمكن التراجع عن هذا الإجراء." },
  typeWord: { en: "Type DELETE to confirm", ar: "اكتب DELETE للتأكيد" },
  word: { en: "DELETE", ar: "حذف" },
  deleting: { en: "Deleting…", ar: "جارٍ الحذف…" },
  remove: { en: "Delete my account", ar: "حذف حسابي" },
};
