import { inLanguage, type Language } from "./language.ts";

const DIALOG_TEXT = {
  micOffTitle: { en: "Microphone", ar: "الميكروفون" },
  micOff: { en: "Kavo cannot access the microphone", ar: "تعذّر على «كافو» استخدام الميكروفون" },
  notNow: { en: "Not now", ar: "ليس الآن" },
  macOpen: { en: "Open System Settings", ar: "فتح إعدادات النظام" },
  macMicDetail: {
    en: "Meetings are recorded through the microphone. Turn on Kavo under Privacy & Security › Microphone, then come back.",
    ar: "تُسجَّل الاجتماعات عبر الميكروفون. فعّل «كافو» ضمن إعدادات النظام › الخصوصية والأمان › الميكروفون، ثم عُد إلى التطبيق.",
  },
  winOpen: { en: "Open Settings", ar: "فتح الإعدادات" },
  winMicDetail: {
    en: "Meetings are recorded through the microphone. In Settings › Privacy & security › Microphone, turn on “Microphone access” and “Let desktop apps access your microphone”.",
    ar: "تُسجَّل الاجتماعات عبر الميكروفون. انتقل إلى الإعدادات › الخصوصية والأمان › الميكروفون، ثم فعّل «الوصول إلى الميكروفون» و«السماح لتطبيقات سطح المكتب بالوصول إلى الميكروفون».",
  },
  screenTitle: { en: "System audio", ar: "صوت النظام" },
  screen: { en: "One more permission at your first meeting", ar: "إذن إضافي عند أول اجتماع" },
  ok: { en: "OK", ar: "حسنًا" },
  screenDetail: {
    en: "To record other participants in a call, Kavo captures your computer’s sound. When your first meeting starts, macOS asks for “Screen & System Audio Recording”. Choose Allow. Kavo keeps only the sound and never images of your screen.",
    ar: "لتسجيل أصوات المشاركين الآخرين في المكالمة، يلتقط «كافو» صوت جهازك. يطلب macOS هذا الإذن باسم «تسجيل الشاشة وصوت النظام» عند بدء أول اجتماع، فيُرجى اختيار «السماح». يحتفظ «كافو» بالصوت فقط، ولا يحفظ أي صور لشاشتك.",
  },
} as const;

/** The words of the dialogs that ask for the microphone and the system's sound. */
export const dialogText = (lang?: Language) => inLanguage(DIALOG_TEXT, lang);

/** Where each permission stands, and what can be done about it. */
export const PERMISSION = {
  mic: { en: "Microphone", ar: "الميكروفون" },
  model: { en: "Speech package", ar: "حزمة تحويل الكلام إلى نص" },
  modelDesc: {
    en: "Turns speech into text on this computer. Downloads once (about 1.6 GB) in the background; you can record before it finishes.",
    ar: "يحوّل الكلام إلى نص على هذا الحاسب. يُحمّل مرة واحدة في الخلفية (نحو 1.6 جيجابايت)، ويمكنك التسجيل قبل اكتمال التحميل.",
  },
  allow: { en: "Allow", ar: "السماح" },
  open: { en: "Open Settings", ar: "فتح الإعدادات" },
  restart: { en: "Restart now", ar: "إعادة التشغيل الآن" },
  download: { en: "Download now", ar: "تحميل الآن" },
  asking: { en: "Asking…", ar: "جارٍ طلب الإذن…" },
  allowed: { en: "Allowed ✓", ar: "تم السماح ✓" },
  off: { en: "Not allowed", ar: "غير مسموح" },
  notYet: { en: "Not allowed yet", ar: "لم يُسمح بعد" },
  restartLine: { en: "Allowed ✓ — restart Kavo to use it", ar: "مسموح ✓ — أعد تشغيل «كافو» لاستخدامه" },
  restartBusy: {
    en: "Finish the meeting first, then restart Kavo.",
    ar: "أنهِ الاجتماع أولًا، ثم أعد تشغيل «كافو».",
  },
  noNeed: { en: "No permission needed ✓", ar: "لا يلزم إذن ✓" },
  ready: { en: "Ready ✓", ar: "جاهز ✓" },
  notStarted: { en: "Not started", ar: "لم يبدأ" },
  paused: { en: "Paused", ar: "متوقف مؤقتًا" },
  noSpace: { en: "Needs disk space", ar: "يتطلب مساحة تخزين" },
  reinstall: { en: "Reinstall", ar: "إعادة التثبيت" },
  broken: { en: "Not starting", ar: "تعذّر بدء التشغيل" },
  checking: { en: "Checking", ar: "جارٍ التحقق" },
  title: { en: "Permissions", ar: "الأذونات" },
  sub: {
    en: "What Kavo needs to record a meeting. You can fix anything here, any time.",
    ar: "متطلبات تسجيل الاجتماعات في «كافو». يمكنك معالجة أي منها هنا في أي وقت.",
  },
} as const;
