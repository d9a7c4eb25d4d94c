import { faultOf } from "../base/error-message.ts";
import { NoAnswer } from "../base/within.ts";
import { spoken } from "./heard-text.ts";
import { LEAST_PLAUSIBLE, plausibility } from "./plausibility.ts";
import type {
  LanguageEngine,
  SpeechLog,
  SpeechPiece,
  SpeechResult,
  SpeechWhy,
  WhisperAnswer,
} from "./types.ts";

type CohereStep = {
  engines: Record<string, LanguageEngine>;
  accepted: readonly string[];
  log: SpeechLog;
};

/**
 * The text that Cohere hears in a piece, or why whisper's own text stands. Cohere is a second speech model, which runs in the
 * owner's dictation application.
 */
export async function askCohere(
  piece: SpeechPiece,
  heard: WhisperAnswer,
  picked: { lang: string; sure: boolean },
  { engines, accepted, log }: CohereStep,
): Promise<{ result: SpeechResult } | { why: SpeechWhy }> {
  let why: SpeechWhy = "";
  const engineFor = (lang: string) => (engines[lang]?.installed() ? engines[lang] : undefined);

  const langs = picked.sure ? [] : accepted.filter((lang) => engineFor(lang)?.ready());
  if (!langs.includes(picked.lang)) langs.push(picked.lang);
  const tries = langs.map(async (lang) => {
    const engine = engineFor(lang);
    if (!engine) {
      why ||= "cohere-missing";
    } else if (!engine.ready()) {
      why ||= "cohere-other-language";
      engine.ensure(piece);
    } else {
      const text = await engine.call(piece);
      if (spoken(text)) return { lang, text, score: plausibility(text, lang) };
      why ||= "cohere-empty";
    }
    return undefined;
  });
  const answers = await Promise.all(
    tries.map((answer, i) =>
      answer.catch((error: Error) => {
        why = error instanceof NoAnswer ? "cohere-slow" : "cohere-failed";
        log({ ev: "live-fallback", from: `cohere-${langs[i]}`, error: faultOf(error, 120) });
        return undefined;
      }),
    ),
  );

  const isPicked = (answer: { lang: string }) => Number(answer.lang === picked.lang);
  const [best] = answers
    .filter((answer) => answer !== undefined)
    .sort((a, b) => b.score - a.score || isPicked(b) - isPicked(a));
  if (!best) return { why };
  if (best.score < LEAST_PLAUSIBLE && plausibility(heard.text, best.lang) > best.score)
    return { why: "cohere-implausible" };
  const { lang, text } = best;
  const lines = [{ t: heard.lines[0]?.t ?? 0, text }];
  return { result: { lang, text, lines, engine: "cohere", why: picked.sure ? "" : "unsure-lang" } };
}
