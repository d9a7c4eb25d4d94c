import { fill, type InLanguage, inLanguage, type Language } from "./language.ts";

/* What people are told when a recording is in danger of missing something, or of going on for nobody. */

/** A pause, and a microphone that was lost. */
const PAUSE_COPY = {
  pause: { en: "Pause", ar: "إيقاف مؤقت" },
  resume: { en: "Resume", ar: "استئناف" },
  keepPaused: { en: "Keep paused", ar: "إبقاء الإيقاف المؤقت" },
  endMeeting: { en: "End meeting", ar: "إنهاء الاجتماع" },
  callTitle: { en: "Paused — you're on a call.", ar: "متوقف مؤقتًا — أنت في مكالمة." },
  callBody: { en: "Resume when you're back.", ar: "استئناف الاجتماع عند العودة." },
  interruptionTitle: {
    en: "Paused — another app is using the microphone.",
    ar: "متوقف مؤقتًا — يستخدم تطبيق آخر الميكروفون.",
  },
  interruptionBody: {
    en: "Recording resumes by itself when it is free.",
    ar: "يُستأنف التسجيل تلقائيًا عندما يصبح الميكروفون متاحًا.",
  },
  manualTitle: { en: "Paused", ar: "متوقف مؤقتًا" },
  manualBody: { en: "Nothing is recorded while paused.", ar: "لا يتم تسجيل أي شيء أثناء الإيقاف المؤقت." },
  resumeNeededTitle: { en: "Your meeting is paused", ar: "اجتماعك متوقف مؤقتًا" },
  resumeNeededBody: { en: "Resume the meeting to keep recording.", ar: "استأنف الاجتماع لمواصلة التسجيل." },
  resumeMeeting: { en: "Resume meeting", ar: "استئناف الاجتماع" },
  resumed: { en: "Recording resumed", ar: "تم استئناف التسجيل" },
  endedLongCall: {
    en: "The call lasted over 30 minutes, so the meeting was ended and the minutes are being written.",
    ar: "استمرت المكالمة أكثر من 30 دقيقة، لذلك انتهى الاجتماع وجارٍ إعداد المحضر.",
  },
  gapCall: { en: "Paused for a phone call · {n} min", ar: "إيقاف مؤقت لمكالمة · {n} د" },
  gap: { en: "Paused · {n} min", ar: "إيقاف مؤقت · {n} د" },
  stoppedTitle: { en: "Recording stopped", ar: "توقف التسجيل" },
  stoppedNotificationBody: {
    en: "Recording stopped at {time}. Tap to resume.",
    ar: "توقف التسجيل عند {time}. اضغط لاستئناف التسجيل.",
  },
  stoppedBannerBody: {
    en: "Recording stopped at {time}. Nothing is recorded until you resume.",
    ar: "توقف التسجيل عند {time}. لن يُسجَّل شيء حتى تستأنف التسجيل.",
  },
  stoppedAfterRelaunch: {
    en: "Recording stopped at {time}. The minutes cover only what was recorded before then.",
    ar: "توقف التسجيل عند {time}. يقتصر المحضر على ما سُجّل قبل ذلك.",
  },
};

export type PauseWords = InLanguage<typeof PAUSE_COPY>;

export const copyFor = (lang: Language = "en"): PauseWords => inLanguage(PAUSE_COPY, lang);

/** A recording or a pause is never shown as 0 minutes: something did happen there. */
export const minutesOf = (seconds: number): number => Math.max(1, Math.round(seconds / 60));

/** The transcript's line for the gap that a closed pause left. */
export function gapLabel(pause: { seconds: number; reason: string }, lang: Language = "en"): string {
  const words = copyFor(lang);
  const line = pause.reason === "call" ? words.gapCall : words.gap;
  return fill(line, { n: minutesOf(pause.seconds) });
}

/** The two lines of the banner while a pause is open. */
export function bannerOf(pause: { reason: string }, lang: Language = "en"): { title: string; body: string } {
  const words = copyFor(lang);
  if (pause.reason === "call") return { title: words.callTitle, body: words.callBody };
  if (pause.reason === "interruption")
    return { title: words.interruptionTitle, body: words.interruptionBody };
  return { title: words.manualTitle, body: words.manualBody };
}

/** A recorded second as people read it: 4:05, 1:02:09. */
export function timeOf(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds) || 0);
  const two = (n: number) => String(n).padStart(2, "0");
  const [h, m, s] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60, whole % 60];
  return h > 0 ? `${h}:${two(m)}:${two(s)}` : `${m}:${two(s)}`;
}

/** What the minutes say when the microphone was lost and never came back before the application quit. */
export function relaunchLine(
  meeting: { stoppedAfterRelaunch?: { at: number } | undefined },
  lang: Language = "en",
): string | undefined {
  const stopped = meeting.stoppedAfterRelaunch;
  return stopped && fill(copyFor(lang).stoppedAfterRelaunch, { time: timeOf(stopped.at) });
}

/** The question after a long silence, as asked when the maker's server has no words of its own for it. */
export const SILENCE_COPY = {
  question: { en: "Is the meeting still going?", ar: "هل ما زال الاجتماع مستمرًا؟" },
  helper: { en: "We haven't heard anyone for 5 minutes.", ar: "لم نسمع أحدًا منذ 5 دقائق." },
  cta: { en: "Still going", ar: "استمرار الاجتماع" },
  skip: { en: "It's over, write the minutes", ar: "إنهاء وإعداد المحضر" },
  hint: {
    en: "Ended after 5 quiet minutes. Your minutes are on the way.",
    ar: "انتهى الاجتماع بعد 5 دقائق من الهدوء. جارٍ إعداد المحضر.",
  },
  eyebrow: { en: "Welcome back", ar: "مرحبًا بعودتك" },
};

/** In place of `helper` where the question comes because the call is gone, whatever is heard. */
export const CALL_GONE = {
  en: "The call is no longer on your screen.",
  ar: "لم تعد المكالمة ظاهرة على الشاشة.",
};

/** The countdown of that question, as a screen reader says it. */
export function endingIn(seconds: number, lang: Language = "en"): string {
  return lang === "ar"
    ? `ينتهي خلال ${seconds} ثانية`
    : `Ending in ${seconds} second${seconds === 1 ? "" : "s"}`;
}

/** Recordings that ended by themselves, were too short, or used up a guest's free meeting. */
export const RECORDING_TEXT = {
  fourHours: { en: "A call is recorded for four hours at most.", ar: "تُسجَّل المكالمة لأربع ساعات كحد أقصى." },
  slept: {
    en: "It ended when the computer fell asleep.",
    ar: "انتهى الاجتماع عندما دخل الجهاز في وضع السكون.",
  },
  tooShort: { en: "Too short — not saved", ar: "قصير جدًا — لم يُحفظ" },
  warn: { en: "1 minute left in your free meeting", ar: "تبقّت دقيقة واحدة من اجتماعك المجاني" },
  limitTitle: { en: "That's your free 5 minutes", ar: "انتهت دقائقك الـ 5 المجانية" },
  limitLine: {
    en: "Sign in to keep going and record longer meetings.",
    ar: "سجّل الدخول للمتابعة وتسجيل اجتماعات أطول.",
  },
  usedTitle: { en: "You've used your free meeting", ar: "استخدمت اجتماعك المجاني" },
  usedLine: { en: "Sign in to keep recording — it's free.", ar: "سجّل الدخول لمتابعة التسجيل مجانًا." },
  later: { en: "Later", ar: "لاحقًا" },
  notEnough: { en: "Not enough speech for minutes", ar: "لا يتوفر كلام كافٍ لإعداد المحضر" },
};

/** The disk is full or nearly so while a meeting records. */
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
