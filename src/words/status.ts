import { entryOf } from "../base/entry-of.ts";
import { tr } from "./arabic.ts";
import { DM } from "./decision-memory.ts";
import type { Language, Phrase } from "./language.ts";
import { RECORDING_TEXT } from "./safeguards.ts";

/* Fixed sentences about the state of a recording and of its follow-ups. */

/** Asked when the person signs out while this computer records. */
export const SOUT = {
  title: { en: "End meeting before signing out?", ar: "إنهاء الاجتماع قبل تسجيل الخروج؟" },
  msg: {
    en: "The meeting will be ended first so its remaining audio can be transcribed and sent and its minutes prepared, then you’ll be signed out. If it can’t be ended now, you’ll stay signed in and nothing will be lost.",
    ar: "سيُنهى الاجتماع أولًا لتحويل بقية التسجيل إلى نص وإرسالها وإعداد المحضر، ثم سيتم تسجيل خروجك. إذا تعذّر إنهاؤه الآن، فسيظل تسجيل دخولك قائمًا ولن تفقد شيئًا.",
  },
  ok: { en: "End and sign out", ar: "إنهاء وتسجيل الخروج" },
  cancel: { en: "Cancel", ar: "إلغاء" },
  stopped: {
    en: "The meeting couldn’t be ended, so you’re still signed in. The meeting and its audio are kept on this device while the app keeps trying; you can sign out once it’s finished.",
    ar: "تعذّر إنهاء الاجتماع، لذلك لا يزال تسجيل دخولك قائمًا. يُحفظ الاجتماع وتسجيله على هذا الجهاز ويستمر التطبيق في المحاولة، ويمكنك تسجيل الخروج بعد اكتماله.",
  },
};

export const STORAGE = {
  full: {
    en: "Your computer is out of storage. Free up space so the meeting keeps being transcribed.",
    ar: "مساحة التخزين في جهازك ممتلئة. يُرجى إخلاء مساحة لمواصلة تفريغ الاجتماع.",
  },
  notSaved: {
    en: "Part of this meeting could not be saved on this computer. The recording continues.",
    ar: "تعذّر حفظ جزء من الاجتماع على هذا الجهاز، والتسجيل مستمر.",
  },
  low: {
    en: "Your computer is almost out of storage. The meeting is recording; free up space so no part of it is lost.",
    ar: "مساحة التخزين في جهازك توشك على النفاد. التسجيل جارٍ، ويُرجى إخلاء مساحة حتى لا يُفقد أي جزء من الاجتماع.",
  },
};

export const FU_PAUSED = "Follow-ups are paused: the service could not be reached. Trying again shortly.";

/** Why there are no follow-ups, by the reason given. */
export const OFF = {
  consent: {
    en: "Follow-ups are off: this organisation has not allowed meeting text to be sent yet.",
    ar: "المتابعات متوقفة: لم تسمح هذه الجهة بعد بإرسال نص الاجتماع.",
  },
  local: {
    en: "Follow-ups are off: this organisation keeps meeting text on this computer.",
    ar: "المتابعات متوقفة: تحتفظ هذه الجهة بنص الاجتماع على هذا الحاسب.",
  },
  unsorted: {
    en: "Follow-ups are off until this meeting is filed under an organisation.",
    ar: "المتابعات متوقفة حتى يُصنّف هذا الاجتماع ضمن جهة.",
  },
  ended: {
    en: "The meeting has ended, so there are no more live follow-ups.",
    ar: "انتهى الاجتماع، لذلك لن تظهر متابعات مباشرة أخرى.",
  },
  budget: {
    en: "Follow-ups are off: the token budget is used up.",
    ar: "المتابعات متوقفة: استُنفد الحد المتاح.",
  },
  disabled: { en: "Follow-ups are switched off on this server.", ar: "المتابعات متوقفة على هذا الخادم." },
  limit: {
    en: "Follow-ups are off here because a newer meeting of yours is recording.",
    ar: "المتابعات متوقفة هنا لأن اجتماعًا أحدث لك قيد التسجيل.",
  },
} as const;
export const OFF_ANYWAY = { en: "Follow-ups are off.", ar: "المتابعات متوقفة." };

/** Why minutes are held back. */
export const PENDING = {
  cloud: {
    en: "These minutes are waiting for your answer: may this organisation's meeting text be processed to write them? Settings › Privacy says how your data is handled.",
    ar: "هذا المحضر بانتظار إجابتك: هل يجوز معالجة نص اجتماعات هذه الجهة لإعداده؟ توضّح الإعدادات › الخصوصية كيفية التعامل مع بياناتك.",
  },
  local: {
    en: "This organisation keeps meeting text on this computer, so minutes were not generated on the server.",
    ar: "تحتفظ هذه الجهة بنص الاجتماع على هذا الحاسب، لذلك لم يُعَدّ المحضر على الخادم.",
  },
  unsorted: {
    en: "File this meeting under an organisation to get minutes",
    ar: "تصنيف الاجتماع ضمن جهة لإعداد المحضر",
  },
} as const;

/** Why a follow-up was not useful, in the order offered. */
export const REASONS = [
  ["not_relevant", { en: "Not relevant", ar: "غير ذي صلة" }],
  ["already_covered", { en: "Already covered", ar: "تمت مناقشته سابقًا" }],
  ["wrong_facts", { en: "Wrong facts", ar: "معلومات غير صحيحة" }],
  ["too_obvious", { en: "Too obvious", ar: "بديهي جدًا" }],
] as const;

export const KIND = {
  ask: { en: "QUESTION", ar: "سؤال" },
  check: { en: "CHECK", ar: "تحقّق" },
  better: { en: "ADVICE", ar: "نصيحة" },
  loose: { en: "SHARPEN", ar: "توضيح" },
  link: { en: "EARLIER", ar: "سابقًا" },
} as const;
export type Kind = keyof typeof KIND;
const KINDS: readonly Kind[] = ["ask", "check", "better", "loose", "link"];

/** The same kinds in the live meeting. An older server sends the English label in place of the kind. */
export const KIND_LABEL: Readonly<Record<Kind, Phrase>> = {
  ask: { en: "Ask", ar: "سؤال" },
  check: { en: "Check", ar: "تحقّق" },
  better: { en: "Advice", ar: "نصيحة" },
  loose: { en: "Sharpen", ar: "توضيح" },
  link: { en: "From earlier meeting", ar: "من اجتماع سابق" },
};

/** How people meet: the server's key, the icon, the name and what the application does then. */
export const MEET = [
  {
    key: "in_room",
    icon: "people",
    name: { en: "In the room", ar: "حضوري" },
    line: {
      en: "Put the laptop on the table and record.",
      ar: "ضع الحاسب المحمول على الطاولة وابدأ التسجيل.",
    },
  },
  {
    key: "teams_desktop",
    icon: "monitor",
    name: { en: "Teams or Meet on this computer", ar: "Teams أو Google Meet على هذا الحاسب" },
    line: {
      en: "Kavo records both sides of the call by itself.",
      ar: "يُسجّل «كافو» صوت طرفي المكالمة تلقائيًا.",
    },
  },
  {
    key: "other",
    icon: "upload",
    name: { en: "Recordings I upload", ar: "التسجيلات التي أرفعها" },
    line: { en: "Voice memos, files from another device.", ar: "مذكرات صوتية أو ملفات من جهاز آخر." },
  },
] as const;

/** Notices that say the same whatever text came with them, by their code. */
const NOTE_T: Readonly<Record<string, Phrase>> = {
  earlier_gone: DM.earlierGone,
  too_short: RECORDING_TEXT.tooShort,
  guest_warn: RECORDING_TEXT.warn,
  restart_busy: {
    en: "Finish the meeting first, then restart Kavo.",
    ar: "أنهِ الاجتماع أولًا، ثم أعد تشغيل «كافو».",
  },
  signout_stopped: SOUT.stopped,
};

/** The line of a notice; empty when there is nothing to say. */
export const noticeText = (notice: { code: string; text: string } | null, lang: Language): string =>
  notice ? (entryOf(NOTE_T, notice.code)?.[lang] ?? tr(notice.text, lang)) : "";

/** A failure that names a model, a provider or an account is nothing a person can act on. */
export const neutralNote = (note: string): string =>
  /\b(model|provider|account)\b/i.test(note) ? FU_PAUSED : note;

export type FollowUpLike = Partial<
  Record<"kind" | "label" | "text" | "q" | "idea" | "claim" | "item", string>
>;

export const kindOf = ({ kind, label }: FollowUpLike): Kind =>
  KINDS.find((one) => one === kind) ?? KINDS.find((one) => KIND_LABEL[one].en === label) ?? "better";

/** What the live meeting calls the follow-up. A label that isn't known here stays as the server sent it. */
export function kindLabel(item: FollowUpLike, lang: Language): string {
  const own = Object.values(KIND_LABEL).find(({ en }) => en === item.label);
  return own ? own[lang] : item.label || KIND_LABEL[kindOf(item)][lang];
}

export const itemText = ({ text, q, idea, claim, item }: FollowUpLike): string =>
  text || q || idea || claim || item || "";
