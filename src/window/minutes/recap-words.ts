import type { MeetingView, RecapPhase } from "../../ui/index.ts";
import type { Language } from "../../words/language.ts";

const ARABIC = /[\u0621-\u064a\u066e-\u06d3\ufb50-\ufdff\ufe70-\ufeff]/g;

/** The language that most of a text is in; null when it has no letters. */
export function majorityOf(text: string): Language | null {
  const count = (letters: RegExp) => text.match(letters)?.length ?? 0;
  const [ar, en] = [count(ARABIC), count(/[a-z]/gi)];
  return ar + en === 0 ? null : ar >= en ? "ar" : "en";
}

/** The language of the recap, the message that goes out after a meeting, until the server has said which one it takes. */
export function recapGuess(
  { lang, summary, topic, decisions, actionItems }: MeetingView,
  window: Language,
): Language {
  if (lang === "ar" || lang === "en") return lang;
  const tasks = actionItems.map(({ task }) => task);
  return majorityOf([summary, topic, ...decisions, ...tasks].join("\n")) ?? window;
}

type Failure = { phase: RecapPhase; code: string };

const FAILURES: Record<string, Failure> = {
  network: { phase: "offline", code: "offline" },
  timeout: { phase: "offline", code: "offline" },
  conflict: { phase: "notReady", code: "409" },
  forbidden: { phase: "unavailable", code: "403" },
  consent_required: { phase: "unavailable", code: "403" },
  policy_closed: { phase: "unavailable", code: "403" },
  unavailable: { phase: "unavailable", code: "other" },
  rate_limited: { phase: "failed", code: "429" },
};

/** What the sheet shows of a failure, and how it is reported. */
export const recapFailure = (error: string): Failure =>
  (Object.hasOwn(FAILURES, error) && FAILURES[error]) || { phase: "failed", code: "other" };
