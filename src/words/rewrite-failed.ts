/** Why a rewrite doesn't stand where it should, said at the top of the screen. None names a model, its maker or a tool. */
export const REWRITE_FAILED = {
  needsAccess: {
    en: "Allow Accessibility for Kavo to rewrite your text",
    ar: "يُرجى السماح لـ«كافو» في إعدادات «تسهيلات الاستخدام» حتى يعيد صياغة نصك",
  },
  isPassword: { en: "Not in a password field", ar: "لا تُعاد الصياغة في حقول كلمات المرور" },
  nothing: { en: "Nothing to rewrite", ar: "لا يوجد نص لإعادة صياغته" },
  selectPart: { en: "Too long. Select a part", ar: "النص طويل جدًا. يُرجى تحديد جزء منه" },
  copyFirst: { en: "Copy some text first", ar: "يُرجى نسخ نص أولًا" },
  copyPart: { en: "Too long. Copy a part", ar: "النص طويل جدًا. يُرجى نسخ جزء منه" },
  copiedSince: {
    en: "You copied something else, which stays on the clipboard",
    ar: "نُسخ نص آخر في هذه الأثناء، وبقي في الحافظة",
  },
  unreachable: {
    en: "Kavo couldn't be reached. Try again shortly",
    ar: "تعذّر الاتصال بخادم «كافو». يُرجى المحاولة بعد قليل",
  },
  signIn: { en: "Sign in to Kavo to rewrite your text", ar: "يُرجى تسجيل الدخول إلى «كافو» لإعادة صياغة نصك" },
  noModel: { en: "Couldn't reach the service", ar: "تعذّر الاتصال بالخدمة" },
  unchanged: {
    en: "Couldn't rewrite that. Your text is unchanged",
    ar: "تعذّرت إعادة الصياغة. لم يتغير النص",
  },
  pasteIt: {
    en: "Rewritten. It is on the clipboard: paste it",
    ar: "تمت إعادة الصياغة. النص في الحافظة؛ الصقه",
  },
  refusedCopied: {
    en: "This field refused the change. The rewrite is copied: ⌘A, then ⌘V",
    ar: "تعذّر تغيير النص في هذا الحقل. الصياغة الجديدة منسوخة: اضغط \u2066⌘A\u2069 ثم \u2066⌘V\u2069",
  },
  refused: {
    en: "This field refused the change. Your text is unchanged",
    ar: "تعذّر تغيير النص في هذا الحقل. لم يتغير النص",
  },
  notPutBack: {
    en: "Couldn't put it back. Nothing changed",
    ar: "تعذّر إدراج الصياغة الجديدة. لم يتغير شيء",
  },
  notReset: { en: "Could not reset the instruction", ar: "تعذّرت إعادة ضبط التعليمات" },
};

export type RewriteFailure = keyof typeof REWRITE_FAILED;
