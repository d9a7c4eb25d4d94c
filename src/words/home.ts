/** Home: its field, and what that finds. */
export const HOME = {
  meetings: { en: "Meetings", ar: "الاجتماعات" },
  searchMeetings: { en: "Search meetings", ar: "البحث في الاجتماعات" },
  search: { en: "Search", ar: "بحث" },
  placeholder: { en: "Decisions, people, topics", ar: "القرارات والأشخاص والمواضيع" },
  shortcuts: { en: "Shortcuts", ar: "الاختصارات" },
  recordMeeting: { en: "◎ Record a meeting", ar: "◎ تسجيل اجتماع" },
  myTasks: { en: "My tasks", ar: "مهامي" },
  lastMeetings: { en: "My last 5 meetings", ar: "آخر 5 اجتماعات لي" },
  noTasks: { en: "No tasks right now.", ar: "لا توجد مهام حاليًا." },
  showAll: { en: "Show all", ar: "عرض الكل" },
  mentioning: { en: "Meetings that mention", ar: "الاجتماعات التي ورد فيها" },
  noneMention: { en: "No meetings mention", ar: "لا توجد اجتماعات ورد فيها" },
  oneFound: { en: "meeting found", ar: "اجتماع" },
  found: { en: "meetings found", ar: "اجتماعات" },
  searching: { en: "Searching…", ar: "جارٍ البحث…" },
  searchFailed: {
    en: "Search did not work. Check the connection and try again.",
    ar: "تعذّر البحث. يُرجى التحقق من الاتصال والمحاولة مرة أخرى.",
  },
};
