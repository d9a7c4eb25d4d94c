/** For whom a follow-up matters, by the server's word for it. */
export const RELEVANCE = {
  for_you: { en: "For you", ar: "يهمك" },
  everyone: { en: "Important for everyone", ar: "مهم للجميع" },
  angle: { en: "Another angle", ar: "زاوية أخرى" },
  idea: { en: "New idea", ar: "فكرة جديدة" },
};

/** The points of view from which follow-ups are picked. */
export const VIEW_AS = {
  label: { en: "View as", ar: "العرض حسب" },
  own: { en: "All", ar: "الكل" },
  all: { en: "All lenses", ar: "جميع الزوايا" },
};

/** What has become of a meeting's follow-ups, each word behind its number. */
export const TALLY = {
  soFar: { en: "so far", ar: "حتى الآن" },
  asked: { en: "asked", ar: "طُرحت" },
  useful: { en: "useful", ar: "مفيدة" },
  flagged: { en: "flagged", ar: "مميّزة بعلامة" },
  toConfirm: { en: "to confirm", ar: "للتأكيد" },
};

/** The buttons and marks of one follow-up. */
export const FOLLOW_UP = {
  asked: { en: "Asked", ar: "طُرح" },
  markAsked: { en: "Mark asked", ar: "وضع علامة «طُرح»" },
  useful: { en: "Useful", ar: "مفيد" },
  notUseful: { en: "Not useful", ar: "غير مفيد" },
  restsOn: { en: "Rests on", ar: "يستند إلى" },
  whatWasWrong: { en: "What was wrong with it?", ar: "ما المشكلة في هذا الاقتراح؟" },
};
