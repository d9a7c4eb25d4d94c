import { spoken, tidy } from "./heard-text.ts";
import type { SpeechLine, WhisperAnswer } from "./types.ts";

/** The fields of the speech server's answer that are read; any of them may be missing. */
type Answer = {
  error?: unknown;
  segments?: { text?: string; start?: number }[];
  language_probabilities?: Record<string, number>;
  detected_language?: string;
  detected_language_probability?: number;
  language?: string;
};

const LANG_NAMES: Record<string, string> = {
  english: "en",
  arabic: "ar",
  persian: "fa",
  urdu: "ur",
  hebrew: "he",
  turkish: "tr",
  french: "fr",
  german: "de",
  spanish: "es",
  japanese: "ja",
  welsh: "cy",
  pashto: "ps",
  sindhi: "sd",
  hindi: "hi",
};

/** Reads the speech server's answer; throws when it is an error or no answer at all. */
export function parseWhisper(body: unknown): WhisperAnswer {
  const answer = body as Answer | null | undefined;
  if (typeof answer !== "object" || answer === null || answer.error)
    throw new Error(`whisper: ${errorText(answer?.error).slice(0, 120)}`);
  const lines = linesOf(answer.segments);
  return { ...languageOf(answer), text: lines.map(({ text }) => text).join(" "), lines };
}

function errorText(error: unknown): string {
  if (!error) return "bad answer";
  return typeof error === "string" ? error : JSON.stringify(error);
}

function linesOf(segments: Answer["segments"]): SpeechLine[] {
  const lines: SpeechLine[] = [];
  for (const { text: raw = "", start = 0 } of Array.isArray(segments) ? segments : []) {
    const text = tidy(raw);
    if (!spoken(text)) continue;
    const previous = lines.at(-1);
    // A segment may end inside a word; a segment that begins with a word begins with its space.
    const goesOn =
      previous && !/^\s/.test(raw) && /[\p{L}\p{N}]$/u.test(previous.text) && /^[\p{L}\p{N}]/u.test(text);
    if (goesOn) previous.text += text;
    else lines.push({ t: Math.max(0, Math.floor(start)), text });
  }
  return lines;
}

function languageOf(answer: Answer): { lang: string; p: number } {
  const [likeliest] = Object.entries(answer.language_probabilities ?? {}).sort((a, b) => b[1] - a[1]);
  if (likeliest) return { lang: likeliest[0], p: likeliest[1] };
  const name = String(answer.detected_language || answer.language || "").toLowerCase();
  const p = answer.detected_language_probability;
  return { lang: LANG_NAMES[name] ?? name, p: typeof p === "number" ? p : 1 };
}
