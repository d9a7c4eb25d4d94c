import { tr } from "./arabic.ts";
import { DM } from "./decision-memory.ts";
import type { Language } from "./language.ts";
import { RECORDING_TEXT } from "./safeguards.ts";

/*
 * Fixed sentences about the state of a recording and of its follow-ups. Tables with English alone are passed through
 * the common table when drawn.
 */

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

export const ENGINE_WAIT =
  "Speech package still downloading. The recording is kept and transcribed when it finishes.";
export const FU_PAUSED = "Follow-ups are paused: the service could not be reached. Trying again shortly.";

/** Why there are no follow-ups, by the reason given. */
export const OFF = {
  consent: "Follow-ups are off: this organisation has not allowed meeting text to be sent yet.",
  local: "Follow-ups are off: this organisation keeps meeting text on this computer.",
  unsorted: "Follow-ups are off until this meeting is filed under an organisation.",
  ended: "The meeting has ended, so there are no more live follow-ups.",
  budget: "Follow-ups are off: the token budget is used up.",
  disabled: "Follow-ups are switched off on this server.",
  limit: "Follow-ups are off here because a newer meeting of yours is recording.",
} as const;
export const OFF_ANYWAY = "Follow-ups are off.";

/** Why minutes are held back. */
export const PENDING = {
  cloud:
    "These minutes are waiting for your answer: may this organisation's meeting text be processed to write them? Settings › Privacy says how your data is handled.",
  local:
    "This organisation keeps meeting text on this computer, so minutes were not generated on the server.",
  unsorted: "File this meeting under an organisation to get minutes",
} as const;

/** Why a follow-up was not useful, in the order offered. */
export const REASONS = [
  ["not_relevant", "Not relevant"],
  ["already_covered", "Already covered"],
  ["wrong_facts", "Wrong facts"],
  ["too_obvious", "Too obvious"],
] as const;

export const KIND = {
  ask: "QUESTION",
  check: "CHECK",
  better: "ADVICE",
  loose: "SHARPEN",
  link: "EARLIER",
} as const;
export type Kind = keyof typeof KIND;

/** How the live meeting names them, and how an older server told one from another. */
export const KIND_LABEL: Readonly<Record<Kind, string>> = {
  ask: "Ask",
  check: "Check",
  better: "Advice",
  loose: "Sharpen",
  link: "From earlier meeting",
};

/** How people meet: the server's key, the icon, the name and what the application does then (on a Mac). */
export const MEET = [
  { key: "in_room", icon: "people", name: "In the room", line: "Put the laptop on the table and record." },
  {
    key: "teams_desktop",
    icon: "monitor",
    name: "Teams or Meet on this computer",
    line: "Kavo records both sides of the call by itself.",
  },
  {
    key: "other",
    icon: "upload",
    name: "Recordings I upload",
    line: "Voice memos, files from another device.",
  },
] as const;

const restartBusy = "Finish the meeting first, then restart Kavo.";

/** Notices that say the same whatever text came with them, by their code. */
const NOTE_T: Readonly<Record<string, { en: string; ar: string }>> = {
  earlier_gone: DM.earlierGone,
  too_short: RECORDING_TEXT.tooShort,
  guest_warn: RECORDING_TEXT.warn,
  restart_busy: { en: restartBusy, ar: tr(restartBusy, "ar") },
  signout_stopped: SOUT.stopped,
};

export type NoticeLike = string | { code?: unknown; text?: unknown } | null | undefined;

/** The line of a notice; empty when there is nothing to say. */
export function noticeText(notice: NoticeLike, lang: Language): string {
  if (typeof notice === "string") return tr(notice, lang);
  const code = notice?.code;
  if (typeof code === "string" && Object.hasOwn(NOTE_T, code)) return NOTE_T[code]![lang];
  return typeof notice?.text === "string" ? tr(notice.text, lang) : "";
}

/** A failure that names a model, a provider or an account is nothing a person can act on. */
export const neutralNote = (note: unknown): string => {
  const text = typeof note === "string" ? note : "";
  return /\b(model|provider|account)\b/i.test(text) ? FU_PAUSED : text;
};

export type FollowUpLike = Partial<
  Record<"kind" | "label" | "text" | "q" | "idea" | "claim" | "item", unknown>
>;

export function kindOf({ kind, label }: FollowUpLike): Kind {
  if (typeof kind === "string" && Object.hasOwn(KIND, kind)) return kind as Kind;
  const kinds = Object.keys(KIND_LABEL) as Kind[];
  return kinds.find((one) => KIND_LABEL[one] === label) ?? "better";
}

export const itemText = ({ text, q, idea, claim, item }: FollowUpLike): string =>
  String(text || q || idea || claim || item || "");
