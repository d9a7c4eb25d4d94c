/** The way to every screen. */
export const SIDEBAR = {
  name: { en: "Main", ar: "القائمة الرئيسية" },
  newRecording: { en: "New recording", ar: "تسجيل جديد" },
  home: { en: "Home", ar: "الرئيسية" },
  settings: { en: "Settings", ar: "الإعدادات" },
  recent: { en: "RECENT", ar: "الأحدث" },
  hidden: { en: "Hidden from screen sharing.", ar: "لا تظهر النافذة عند مشاركة الشاشة." },
  notSignedIn: { en: "Not signed in", ar: "لم يتم تسجيل الدخول" },
  open: { en: "Open sidebar", ar: "فتح الشريط الجانبي" },
  close: { en: "Close sidebar", ar: "إغلاق الشريط الجانبي" },
  chooseOrganisation: { en: "Choose an organisation", ar: "اختيار جهة" },
  whereNewGo: {
    en: "New meetings go to the one you choose.",
    ar: "تُضاف الاجتماعات الجديدة إلى الجهة التي تختارها.",
  },
};
