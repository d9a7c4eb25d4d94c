import type { Language } from "../../words/language.ts";
import { CALL_GONE, endingIn } from "../../words/safeguards.ts";
import { COUNTDOWN_MS, type SilenceState } from "./check.ts";
import type { SilenceWords } from "./words.ts";

export type SilenceAsk = {
  title: string;
  line: string;
  keep: string;
  end: string;
  secondsLeft: number;
  lang: Language;
  id: string;
};
export type SilenceView =
  | (Omit<SilenceAsk, "id"> & {
      phase: "asking";
      fraction: number;
      countdownMs: number;
      elapsedMs: number;
      /** For screen readers: at each change of the number, and once at the start. */
      announce: string;
      announceStart: string;
    })
  | { phase: "welcome"; lang: Language; eyebrow: string };

/**
 * What the app window shows of the silence check: the question with its countdown, and for a moment that a voice has answered
 * it. The notification takes its words from here.
 */
export function viewFor(
  state: SilenceState,
  now: number,
  words: SilenceWords,
  { lang, isCallAway }: { lang: Language; isCallAway: boolean },
): SilenceView | undefined {
  if (state.kind === "welcome") return { phase: "welcome", lang, eyebrow: words.eyebrow };
  if (state.kind !== "asking") return undefined;
  // Where the countdown waits, it shows its whole minute.
  const leftMs = Math.min(COUNTDOWN_MS, Math.max(0, state.deadline - now));
  const secondsLeft = Math.ceil(leftMs / 1000);
  return {
    phase: "asking",
    lang,
    title: words.question,
    line: isCallAway ? CALL_GONE[lang] : words.helper,
    keep: words.cta,
    end: words.skip,
    secondsLeft,
    fraction: leftMs / COUNTDOWN_MS,
    countdownMs: COUNTDOWN_MS,
    elapsedMs: Math.max(0, now - state.askedAt),
    announce: endingIn(secondsLeft, lang),
    announceStart: `${words.question} ${endingIn(COUNTDOWN_MS / 1000, lang)}`,
  };
}
