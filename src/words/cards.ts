/** On the cards that the server sends. */
export const CARD = {
  forName: { en: "For {name}", ar: "إلى {name}" },
  hidden: { en: "Hidden", ar: "تم الإخفاء" },
  notSaved: { en: "Not saved. Try again.", ar: "تعذّر الحفظ. يُرجى المحاولة مرة أخرى." },
};
