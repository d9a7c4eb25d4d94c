/** The longest description of a writing style, in UTF-16 units, as the server counts. */
export const TONE_MAX = 1500;

/** How a person describes the way they write. */
export const TONE_COPY = {
  title: { en: "Your writing style", ar: "أسلوبك في الكتابة" },
  sub: {
    en: "Describe how you write. Rewritten text will follow this style.",
    ar: "صِف أسلوبك في الكتابة، وستُعاد صياغة النصوص وفق هذا الأسلوب.",
  },
  placeholder: {
    en: "e.g. Concise and courteous; formal Arabic with clients, clear English with colleagues.",
    ar: "مثال: موجز ولبق؛ العربية الفصحى الرسمية مع العملاء، والإنجليزية الواضحة مع الزملاء.",
  },
  note: { en: "Default: a clear, professional tone", ar: "الافتراضي: أسلوب واضح ومهني" },
  save: { en: "Save", ar: "حفظ" },
  reset: { en: "Reset to default", ar: "إعادة الضبط" },
  max: TONE_MAX,
} as const;

/** A rough message and what becomes of it, the same in either language of the window. */
export const DEMO = {
  rough: "أهل وين الناس؟ ابي التقرير بكره",
  fixed: "مرحبًا، هل من مستجدات؟ أرجو تزويدي بالتقرير غدًا. شكرًا.",
} as const;

/** How much of the room is used: 123 / 1,500. */
export function counter(text: string, max: number = TONE_MAX): string {
  const grouped = (count: number) => count.toLocaleString("en-US");
  return `${grouped(text.length)} / ${grouped(max)}`;
}

/** The state of the form, and the example below it. */
export const WRITING = {
  demo: { en: "Example: a rough message and its rewrite", ar: "مثال: رسالة أولية وصياغتها الجديدة" },
  rewrite: { en: "✦ Rewrite", ar: "✦ إعادة الصياغة" },
  rewriting: { en: "Rewriting…", ar: "جارٍ إعادة الصياغة…" },
  replaced: { en: "Replaced", ar: "تم الاستبدال" },
  signInFirst: { en: "Sign in to set your writing style.", ar: "سجّل الدخول لتحديد أسلوبك في الكتابة." },
  saving: { en: "Saving…", ar: "جارٍ الحفظ…" },
  saved: { en: "Saved. Your next rewrite uses it.", ar: "تم الحفظ. سيُستخدم في إعادة الصياغة التالية." },
  unsaved: { en: "Not saved yet.", ar: "لم يُحفظ بعد." },
  loading: { en: "Loading…", ar: "جارٍ التحميل…" },
};
