import { type InLanguage, inLanguage, type Language } from "./language.ts";

/**
 * The words of the countdown before a call is recorded. They are sent to its page, so they are plain texts:
 * the page puts {app} and {n} in their places. The markup around {app} is the only markup among these words.
 */
const COUNTDOWN = {
  title: { en: "Recording notice", ar: "إشعار التسجيل" },
  counting: { en: "Recording this <b>{app}</b> call in {n}", ar: "سيبدأ تسجيل مكالمة <b>{app}</b> خلال {n}" },
  listenOnly: { en: " (listening only)", ar: " (استماع فقط)" },
  cancel: { en: "Cancel", ar: "إلغاء" },
  more: { en: "More", ar: "المزيد" },
  notThis: { en: "Not this call", ar: "ليست هذه المكالمة" },
  never: { en: "Never for {app}", ar: "عدم التسجيل في {app} مطلقًا" },
  cardTitle: { en: "Recording other people can need their consent", ar: "قد يتطلب تسجيل الآخرين موافقتهم" },
  cardBody: {
    en: "Tell participants this call is recorded. Kavo shows a 10-second notice before it starts, and a red indicator while it records. It never posts into a chat for you.",
    ar: "أبلغ الحضور بأن المكالمة مسجّلة. يعرض «كافو» إشعارًا لمدة 10 ثوانٍ قبل بدء التسجيل، ومؤشرًا أحمر أثناءه. ولا ينشر أي رسالة في المحادثة نيابةً عنك.",
  },
  ok: { en: "Understood", ar: "مفهوم" },
  copy: {
    en: "Copy “This call is being recorded for minutes”",
    ar: "نسخ «هذه المكالمة مسجّلة لإعداد المحضر»",
  },
  copied: { en: "Copied", ar: "تم النسخ" },
};

/** Notifications and dialogs of the system. */
const WORDS = {
  savedBroken: {
    en: "Meeting saved: the speech engine did not start",
    ar: "تم حفظ الاجتماع: لم يبدأ محرّك التعرّف على الكلام",
  },
  savedWaiting: {
    en: "Meeting saved: waiting for the speech package",
    ar: "تم حفظ الاجتماع: في انتظار حزمة تحويل الكلام إلى نص",
  },
  silentTitle: { en: "Recording stopped", ar: "توقف التسجيل" },
  silentBody: {
    en: "It heard almost nothing for ten minutes, so the microphone was closed.",
    ar: "لم يُلتقط أي كلام تقريبًا لمدة عشر دقائق، لذلك أُغلق الميكروفون.",
  },
  holdTitle: { en: "Meeting saved: summary on hold", ar: "تم حفظ الاجتماع: إعداد الملخص متوقف" },
  holdBody: {
    en: (title: string, minutes: number) =>
      `${title} · ${minutes} min. This organisation keeps summaries local. Open it and press "Generate anyway" for the minutes.`,
    ar: (title: string, minutes: number) =>
      `${title} · ${minutes} د. تحتفظ هذه الجهة بالملخصات محليًا. افتحه واضغط «الإنشاء على أي حال» لإعداد المحضر.`,
  },
  decideTitle: { en: "Meeting saved: needs a decision", ar: "تم حفظ الاجتماع: يتطلب قرارًا" },
  decideBody: {
    en: (title: string, minutes: number) =>
      `${title} · ${minutes} min. Open it to choose the organisation or allow the summary.`,
    ar: (title: string, minutes: number) =>
      `${title} · ${minutes} د. افتحه لاختيار الجهة أو السماح بإعداد الملخص.`,
  },
  shortTitle: {
    en: (words: number) => `Meeting saved: ${words ? "short" : "no speech"}`,
    ar: (words: number) => `تم حفظ الاجتماع: ${words ? "قصير" : "من دون كلام"}`,
  },
  shortBody: {
    en: (title: string, minutes: number, why: string) => `${title} · ${minutes} min. ${why}`.trim(),
    ar: (title: string, minutes: number, why: string) => `${title} · ${minutes} د. ${why}`.trim(),
  },
  savedTitle: { en: "Meeting saved", ar: "تم حفظ الاجتماع" },
  savedBody: {
    en: (title: string, minutes: number) =>
      `${title} · ${minutes} min. Transcript is in your Meetings folder.`,
    ar: (title: string, minutes: number) => `${title} · ${minutes} د. نص الاجتماع في مجلد الاجتماعات.`,
  },
  discardedTitle: { en: "Recording not saved", ar: "لم يُحفظ التسجيل" },
  discardedBody: {
    en: "Almost no speech was captured, so no meeting was created. The audio is kept on this computer for 14 days.",
    ar: "لم يُلتقط أي كلام تقريبًا، لذلك لم يُنشأ اجتماع. يُحتفظ بالصوت على هذا الحاسب لمدة 14 يومًا.",
  },
  endedTitle: { en: "Meeting ended: processing", ar: "انتهى الاجتماع: جارٍ المعالجة" },
  endedBody: {
    en: (minutes: number, wait: string) =>
      `Recorded ${minutes} min. ${wait || "Transcribing and writing the minutes now."}`,
    ar: (minutes: number, wait: string) =>
      `تم تسجيل ${minutes} د. ${wait || "جارٍ تحويل الكلام إلى نص وإعداد المحضر."}`,
  },
  notifyTitle: { en: "Kavo notifications", ar: "إشعارات تطبيق كافو" },
  notifyBody: {
    en: "You will see here when a meeting has ended and when the minutes are ready.",
    ar: "ستظهر هنا إشعارات انتهاء الاجتماع وجاهزية المحضر.",
  },
  startFailedTitle: { en: "Kavo couldn’t start", ar: "تعذّر بدء تشغيل «كافو»" },
  startFailedBody: {
    en: (why: string) =>
      `Please check that there is free space on the disk and that your home folder can be written to, then open Kavo again.\n\n${why}`,
    ar: (why: string) =>
      `يُرجى التأكد من توفّر مساحة خالية على القرص ومن إمكانية الكتابة في مجلد المستخدم، ثم فتح «كافو» مجددًا.\n\n\u2066${why}\u2069`,
  },
  quit: { en: "Quit", ar: "إنهاء" },
  captureFailedTitle: { en: "Recording Couldn’t Start", ar: "تعذّر بدء التسجيل" },
  captureFailedBody: {
    en: "Kavo couldn’t start capturing sound, so the meeting wasn’t recorded and nothing was saved. Please try again. If the issue continues, check that Kavo is allowed to use the microphone.",
    ar: "تعذّر على «كافو» بدء التقاط الصوت، لذلك لم يُسجَّل الاجتماع ولم يُحفَظ أي شيء. يُرجى المحاولة مجددًا، وإذا استمرت المشكلة، فتحقق من السماح لـ«كافو» باستخدام الميكروفون.",
  },
  micBlockedBody: {
    en: "Kavo isn’t allowed to use the microphone, so the meeting wasn’t recorded. Please allow microphone access for Kavo in the system privacy settings, then start again.",
    ar: "لا يُسمح لـ«كافو» باستخدام الميكروفون، لذلك لم يُسجَّل الاجتماع. يُرجى السماح لـ«كافو» بالوصول إلى الميكروفون في إعدادات الخصوصية بالنظام، ثم بدء التسجيل مجددًا.",
  },
  diagSavedTitle: { en: "Diagnostics File Saved", ar: "تم حفظ ملف التشخيص" },
  diagSavedBody: {
    en: "The file contains technical events only. It doesn’t include meeting audio, text, names, or email addresses, and you can send it to support.",
    ar: "يحتوي الملف على أحداث تقنية فقط. ولا يتضمن صوت الاجتماع أو نصه أو الأسماء أو عناوين البريد الإلكتروني، ويمكنك إرساله إلى الدعم.",
  },
  modelPct: {
    en: (percent: number) => `Speech package ${percent}% downloaded. `,
    ar: (percent: number) => `تم تحميل ${percent}% من حزمة تحويل الكلام إلى نص. `,
  },
  badFile: {
    en: (why: string) => `That isn't a valid meeting file: ${why}`,
    ar: (why: string) => `هذا ليس ملف اجتماع صالحًا: ${why}`,
  },
  chooseTitle: { en: "Where should meetings be saved?", ar: "أين يجب حفظ الاجتماعات؟" },
  chooseButton: { en: "Save meetings here", ar: "حفظ الاجتماعات هنا" },
  notice: { en: "This call is being recorded for minutes.", ar: "هذه المكالمة مسجّلة لإعداد المحضر." },
  rewriting: { en: "Rewriting…", ar: "جارٍ إعادة الصياغة…" },
  rewriteNotice: {
    en: "Rewriting… Your draft and style are sent to Kavo. Change this under Writing",
    ar: "جارٍ إعادة الصياغة… تُرسَل مسودتك وأسلوبك إلى خادم «كافو». يمكنك تغيير ذلك من قائمة «الكتابة»",
  },
  alreadyGood: { en: "Already good", ar: "النص مناسب بالفعل" },
  onClipboard: {
    en: "Rewritten. It is on the clipboard: paste it",
    ar: "تمت إعادة الصياغة. النص في الحافظة؛ الصقه",
  },
  restartServerOff: {
    en: "Restart Kavo to stop using the server",
    ar: "إعادة تشغيل «كافو» لإيقاف استخدام الخادم",
  },
  exportPdf: { en: "Export minutes as PDF", ar: "تصدير المحضر بصيغة PDF" },
  exportMd: { en: "Export minutes as Markdown", ar: "تصدير المحضر بصيغة Markdown" },
  brand: { en: "KAVO", ar: "كافو" },
};

type CountdownWords = InLanguage<typeof COUNTDOWN>;
export type DesktopWords = InLanguage<typeof WORDS> & { cd: CountdownWords };

/** What the main process says outside the tray: notices, dialogs and the call countdown. */
export function copy(lang?: Language): DesktopWords {
  return { ...inLanguage(WORDS, lang), cd: inLanguage(COUNTDOWN, lang) };
}

/** Says in the given language what another part of the application wrote in English. */
export { tr as say } from "./arabic.ts";
