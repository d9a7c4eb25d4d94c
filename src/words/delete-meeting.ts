import { fullMoment } from "./dates.ts";
import { inLanguage, type Language } from "./language.ts";

/** When the meeting began: another one may have the same name. */
const moment = (started: Date | undefined, lang: Language): string =>
  started ? ` (${fullMoment(started, lang)})` : "";

const DELETION = {
  question: {
    en: (title: string, started?: Date) => `Delete “${title}”${moment(started, "en")}?`,
    ar: (title: string, started?: Date) => `حذف «${title}»${moment(started, "ar")}؟`,
  },
  detail: {
    en: "The minutes, transcript and audio go to the Trash, so you can still put them back from there. It will disappear from your meetings list and searches.",
    ar: "يُنقل المحضر ونص الاجتماع والصوت إلى سلة المهملات، ويمكنك استعادتها منها. سيختفي الاجتماع من قائمة اجتماعاتك ومن نتائج البحث.",
  },
  toTrash: { en: "Move to Trash", ar: "نقل إلى سلة المهملات" },
  cancel: { en: "Cancel", ar: "إلغاء" },
  wait: {
    en: "Wait until this meeting has finished processing.",
    ar: "انتظر حتى تنتهي معالجة هذا الاجتماع.",
  },
  failed: {
    en: (why: string) => `Could not delete: ${why}`,
    ar: (why: string) => `تعذّر الحذف: \u2066${why}\u2069`,
  },
};

/** What a meeting's own window asks before the meeting goes to the Trash, and says when it can't. */
export const deletionWords = (lang?: Language) => inLanguage(DELETION, lang);

/** The same question in the app window: the account holds the meeting, which then disappears from every device. */
const FROM_ACCOUNT = {
  menu: { en: "Delete meeting", ar: "حذف الاجتماع" },
  title: { en: "Delete this meeting?", ar: "حذف هذا الاجتماع؟" },
  msg: {
    en: (title: string, started?: Date) =>
      `“${title}”${moment(started, "en")} and its transcript, minutes and follow-ups are deleted from your account on every device. This cannot be undone.`,
    ar: (title: string, started?: Date) =>
      `سيُحذف «${title}»${moment(started, "ar")} ونص الاجتماع ومحضره ومتابعاته من حسابك على جميع أجهزتك. لا يمكن التراجع عن هذا الإجراء.`,
  },
  ok: { en: "Delete", ar: "حذف" },
  cancel: { en: "Cancel", ar: "إلغاء" },
};

export const deleteEverywhereWords = (lang?: Language) => inLanguage(FROM_ACCOUNT, lang);
