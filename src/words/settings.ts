/** Each language named in itself. */
export const LANG_NAME = { ar: "العربية", en: "English" } as const;

export const LANG_T = {
  section: { en: "Language", ar: "اللغة" },
  row: { en: "App language", ar: "لغة التطبيق" },
  device: { en: "Device language", ar: "لغة الجهاز" },
  note: {
    en: "Meetings are transcribed in the language spoken, whatever you choose here.",
    ar: "يُحوَّل الكلام إلى نص بلغة المتحدثين، مهما كان اختيار لغة التطبيق.",
  },
} as const;

export const ANALYTICS_COPY = {
  title: { en: "Help improve the app", ar: "المساعدة في تحسين التطبيق" },
  description: {
    en: "Shares information about the screens and buttons you use, without sharing your meeting content, name, or email address. You can turn this option off at any time.",
    ar: "يشارك معلومات عن الشاشات والأزرار التي تستخدمها، دون محتوى اجتماعاتك أو اسمك أو بريدك الإلكتروني. يمكنك إيقاف هذا الخيار في أي وقت.",
  },
} as const;

/** Settings, group by group; `{site}` is the maker's domain. Reminders, writing and permissions have files of their own. */
export const ST = {
  title: { en: "Settings", ar: "الإعدادات" },

  account: { en: "Account", ar: "الحساب" },
  devices: { en: "Devices", ar: "الأجهزة" },
  thisDevice: { en: "this device", ar: "هذا الجهاز" },
  signOut: { en: "Sign out", ar: "تسجيل الخروج" },
  signIn: { en: "Sign in", ar: "تسجيل الدخول" },
  signedIn: { en: "Signed in", ar: "تم تسجيل الدخول" },
  signedInWith: { en: "Signed in with", ar: "تم تسجيل الدخول باستخدام" },
  notSignedIn: { en: "Not signed in", ar: "لم يتم تسجيل الدخول" },
  notConnected: { en: "Not connected to the server yet.", ar: "لم يتم الاتصال بالخادم بعد." },
  firstFree: {
    en: "Your first meeting works without an account.",
    ar: "يمكنك استخدام اجتماعك الأول دون حساب.",
  },
  freeUsed: { en: "Your free meeting is used.", ar: "تم استخدام اجتماعك المجاني." },
  stopServer: { en: "Stop using the server", ar: "إيقاف استخدام الخادم" },
  del: { en: "Delete account", ar: "حذف الحساب" },
  delSub: {
    en: "Deletes your account and everything stored for it on our servers. Recordings on this computer stay.",
    ar: "يحذف حسابك وجميع البيانات المخزنة له على خوادمنا. تظل التسجيلات الموجودة على هذا الحاسب محفوظة.",
  },
  delBtn: { en: "Delete account…", ar: "حذف الحساب…" },

  notice: { en: "Recording notice", ar: "إشعار التسجيل" },
  noticeRow: { en: "Read the recording notice", ar: "قراءة إشعار التسجيل" },
  noticeSub: {
    en: "What the people in the room should know before you record.",
    ar: "ما يجب أن يعرفه الحضور. يمكنك قراءته مرة أخرى في أي وقت.",
  },

  work: { en: "Your work", ar: "عملك" },
  workSub: { en: "Follow-ups lean to your point of view.", ar: "تُخصَّص المتابعات وفق مجال عملك." },
  other: { en: "Other, in a few words", ar: "أخرى، في كلمات قليلة" },
  orgName: { en: "Workspace name", ar: "اسم مساحة العمل" },
  orgPh: { en: "e.g. Acme", ar: "مثلًا: شركة مثال" },
  save: { en: "Save", ar: "حفظ" },

  privacy: { en: "Privacy", ar: "الخصوصية" },
  privRow: { en: "How your data is handled", ar: "كيفية التعامل مع بياناتك" },
  privSub: {
    en: "Where meeting text is processed and kept, and your rights. Opens {site}.",
    ar: "مكان معالجة نص الاجتماع وحفظه، وحقوقك المتعلقة به. يفتح {site}.",
  },

  about: { en: "About", ar: "حول التطبيق" },
  policy: { en: "Privacy policy", ar: "سياسة الخصوصية" },
  terms: { en: "Terms of service", ar: "شروط الاستخدام" },
  opensSite: { en: "Opens {site}.", ar: "يفتح {site}." },
  siteSub: { en: "The Kavo website.", ar: "الموقع الإلكتروني." },
  support: { en: "Help & support", ar: "المساعدة والدعم" },
  supportSub: {
    en: "Questions or something not working? Opens {site}/support.",
    ar: "هل لديك سؤال أو مشكلة؟ يفتح {site}/support.",
  },
  emailUs: { en: "Email us", ar: "مراسلتنا" },
} as const;
