import { entryOf } from "../base/entry-of.ts";
import { localTime } from "../base/local-time.ts";
import { dayText, WEEKDAYS } from "./dates.ts";
import { fill, type Language } from "./language.ts";

/** Every word of On Time: what a meeting promised, as tasks with reminders. The notifications take theirs from here, too. */
export const ON_TIME = {
  // Upcoming: the groups
  upcoming: { en: "Upcoming", ar: "القادم" },
  overdue: { en: "Overdue", ar: "متأخرة" },
  today: { en: "Today", ar: "اليوم" },
  tomorrow: { en: "Tomorrow", ar: "غدًا" },
  week: { en: "This week", ar: "هذا الأسبوع" },
  later: { en: "Later", ar: "لاحقًا" },
  nodate: { en: "No due date", ar: "دون تاريخ استحقاق" },
  // Upcoming: a task
  done: { en: "Done", ar: "تم" },
  snooze: { en: "Snooze", ar: "تأجيل" },
  reschedule: { en: "Reschedule", ar: "تغيير الموعد" },
  openMeeting: { en: "Open meeting", ar: "فتح الاجتماع" },
  openDraft: { en: "Open draft", ar: "فتح المسودة" },
  bellOn: { en: "You will be reminded", ar: "سيصلك تذكير" },
  bellOff: { en: "No reminder yet", ar: "لا تذكير بعد" },
  bellNone: { en: "No reminder", ar: "دون تذكير" },
  wasDue: { en: "Was due {when}", ar: "كان مستحقًا {when}" },
  tapToAct: { en: "Choose what to do with this task.", ar: "اختر ما تريد فعله بهذه المهمة." },
  denied: {
    en: "The system doesn’t let Kavo show notifications.",
    ar: "لا يسمح النظام لـ«كافو» بعرض الإشعارات.",
  },
  // Adding a task
  add: { en: "Add a task", ar: "إضافة مهمة" },
  addPlaceholder: { en: "What needs doing?", ar: "ما المهمة؟" },
  remindAt: { en: "Remind me at", ar: "موعد التذكير" },
  save: { en: "Save", ar: "حفظ" },
  cancel: { en: "Cancel", ar: "إلغاء" },
  // The reminders that a meeting's minutes suggest
  stripTitle: { en: "Suggested reminders", ar: "تذكيرات مقترحة" },
  stripSub: {
    en: "Review the times, then confirm. No reminder is sent before you confirm.",
    ar: "راجِع المواعيد ثم أكِّد. لن يصلك أي تذكير قبل تأكيدك.",
  },
  confirmN: { en: "Confirm reminders ({n})", ar: "تأكيد التذكيرات ({n})" },
  askTime: { en: "When should we remind you?", ar: "متى نذكّرك؟" },
  chipToday: { en: "Today after work", ar: "اليوم بعد الدوام" },
  chipTomorrow: { en: "Tomorrow morning", ar: "غدًا صباحًا" },
  chipWeek: { en: "End of week", ar: "نهاية الأسبوع" },
  chipPick: { en: "Pick a time", ar: "اختيار موعد" },
  moment: { en: "From {t}", ar: "من الدقيقة {t}" },
  include: { en: "Remind me", ar: "تذكيري" },
  setTime: { en: "Set a time", ar: "تحديد موعد" },
  customTime: { en: "Another time", ar: "موعد آخر" },
  pickDay: { en: "Day", ar: "اليوم" },
  pickHour: { en: "Time", ar: "الساعة" },
  prePrompt: { en: "Allow notifications to get reminders.", ar: "اسمح بالإشعارات لتصلك التذكيرات." },
  medicine: {
    en: "For your safety, Kavo does not create medicine reminders from a recording. Add the medicine and the dose exactly as written on the prescription.",
    ar: "لسلامتك، لا يُنشئ «كافو» تذكيرات الأدوية من التسجيل. أضِف الدواء والجرعة كما وردا في الوصفة.",
  },
  medicineAdd: { en: "Add a medicine", ar: "إضافة دواء" },
  // Notifications
  hiddenTitle: { en: "You have a reminder from Kavo", ar: "لديك تذكير من «كافو»" },
  hiddenBody: { en: "Open the app to see the details.", ar: "افتح التطبيق لعرض التفاصيل." },
  dueNow: { en: "Due now", ar: "مستحق الآن" },
  dueFromMeeting: { en: "Due now · from {day}'s meeting", ar: "مستحق الآن · من اجتماع {day}" },
  digestTitle: { en: "Today's tasks: {n}", ar: "مهام اليوم: {n}" },
  overflowTitle: { en: "More reminders today: {n}", ar: "تذكيرات أخرى اليوم: {n}" },
  missedTitle: {
    en: "Reminders due while the computer was off: {n}",
    ar: "التذكيرات التي استحقت أثناء إيقاف تشغيل الحاسب: {n}",
  },
  openUpcoming: { en: "Open Upcoming in Kavo to see them.", ar: "افتح «القادم» في «كافو» لعرضها." },
  // The mail draft
  draftTitle: { en: "Mail draft", ar: "مسودة البريد" },
  copy: { en: "Copy", ar: "نسخ" },
  copied: { en: "Copied", ar: "تم النسخ" },
  openMail: { en: "Open in Mail", ar: "فتح في البريد" },
  close: { en: "Close", ar: "إغلاق" },
  draftFailed: { en: "The draft could not be prepared.", ar: "تعذّر إعداد المسودة." },
  retry: { en: "Try again", ar: "إعادة المحاولة" },
  draftNote: { en: "Kavo never sends anything itself.", ar: "لا يُرسل «كافو» أي شيء بنفسه." },
  gone: { en: "This reminder no longer exists.", ar: "لم يعد هذا التذكير موجودًا." },
  // Stopping, pinning and dismissing
  stopReminding: { en: "Stop reminding", ar: "إيقاف التذكير" },
  resumeReminding: { en: "Resume reminders", ar: "استئناف التذكير" },
  bellStopped: { en: "Reminders stopped", ar: "التذكيرات متوقفة" },
  stoppedToast: { en: "You won't get reminders for this task.", ar: "لن تتلقى تذكيرات بهذه المهمة." },
  undo: { en: "Undo", ar: "تراجع" },
  pin: { en: "Always remind me", ar: "تذكيري دائمًا" },
  pinHint: {
    en: "Reminders for this task always stay on.",
    ar: "تبقى تذكيرات هذه المهمة مفعّلة دائمًا.",
  },
  dismiss: { en: "Dismiss", ar: "استبعاد" },
  dismissTitle: { en: "Why dismiss this task?", ar: "لماذا تستبعد هذه المهمة؟" },
  reasonNotMine: { en: "It belongs to someone else", ar: "تخص شخصًا آخر" },
  reasonNotATask: { en: "It was never a task", ar: "لم تكن مهمة" },
  reasonNotNeeded: { en: "It's no longer needed", ar: "لم تعد مطلوبة" },
  // Settings
  settingsSection: { en: "On Time", ar: "في موعده" },
  settingsReminders: { en: "Task reminders", ar: "تذكيرات المهام" },
  settingsRemindersSub: { en: "A notification when a task is due.", ar: "إشعار عند حلول موعد كل مهمة." },
  settingsDigest: { en: "Morning summary", ar: "ملخص الصباح" },
  settingsDigestSub: { en: "The day's tasks in one notification.", ar: "مهام اليوم في إشعار واحد." },
  settingsQuiet: { en: "Quiet hours", ar: "ساعات الهدوء" },
  quietFrom: { en: "From", ar: "من" },
  quietTo: { en: "To", ar: "إلى" },
  settingsQuietSub: {
    en: "Reminders due during this period arrive when it ends. None are missed.",
    ar: "تصل التذكيرات التي يحين موعدها خلال هذه الفترة عند انتهائها، ولن يفوتك أي منها.",
  },
  upcomingOff: { en: "Task reminders are off.", ar: "تذكيرات المهام متوقفة." },
  turnOn: { en: "Turn on", ar: "تفعيل" },
  saveFailed: { en: "Not saved. Try again.", ar: "تعذّر الحفظ. يُرجى المحاولة مرة أخرى." },
};

export type OnTimeWord = keyof typeof ON_TIME;

/** One of these words with the values in its places; a word that isn't known says nothing. */
export function text(key: string, lang?: Language, values: Readonly<Record<string, unknown>> = {}): string {
  const words = entryOf(ON_TIME, key);
  return words ? fill(words[lang === "ar" ? "ar" : "en"], values) : "";
}

/** Milliseconds, or an instant as the server writes it: 2026-11-25T13:30:00Z. */
type Moment = number | string | null | undefined;

/** The day's full name on this computer's calendar; nothing without a valid time. */
export function weekday(time: Moment, lang?: Language): string {
  const date = dateOf(time);
  return date ? WEEKDAYS[lang === "ar" ? "ar" : "en"][date.getDay()]! : "";
}

/** 09:05 */
export function hm(time: Moment): string {
  const date = dateOf(time);
  return date ? localTime(date.getTime()) : "";
}

/** 3 Dec; with its year where that isn't the year of `now`. */
export function dayMonth(time: Moment, lang: Language, now: number): string {
  const date = dateOf(time);
  return date ? dayText(date, lang, now) : "";
}

/** A day without a time is no moment to remind anyone at. */
export function dateOf(time: Moment): Date | null {
  if (typeof time === "string" && !/^\d{4}-\d{2}-\d{2}T/.test(time)) return null;
  const date = new Date(time ?? Number.NaN);
  return Number.isNaN(date.getTime()) ? null : date;
}
