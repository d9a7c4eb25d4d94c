import { isRecord } from "../base/is-record.ts";
import { spoken, tidy } from "./heard-text.ts";
import type { SpeechLine, WhisperAnswer } from "./types.ts";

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

/** Reads the speech server's answer, of which any field may be missing; throws when it is an error or no answer at all. */
export function parseWhisper(body: unknown): WhisperAnswer {
  const answer = isRecord(body) ? body : { error: "bad answer" };
  if (answer.error) throw new Error(`whisper: ${errorText(answer.error).slice(0, 120)}`);
  const lines = linesOf(Array.isArray(answer.segments) ? answer.segments.filter(isRecord) : []);
  return { ...languageOf(answer), text: lines.map(({ text }) => text).join(" "), lines };
}

const errorText = (error: unknown): string => (typeof error === "string" ? error : JSON.stringify(error));

function linesOf(segments: Record<string, unknown>[]): SpeechLine[] {
  const lines: SpeechLine[] = [];
  for (const segment of segments) {
    const raw = typeof segment.text === "string" ? segment.text : "";
    const text = tidy(raw);
    if (!spoken(text)) continue;
    const previous = lines.at(-1);
    // A segment may end inside a word; a segment that begins with a word begins with its space.
    const goesOn =
      previous && !/^\s/.test(raw) && /[\p{L}\p{N}]$/u.test(previous.text) && /^[\p{L}\p{N}]/u.test(text);
    if (goesOn) previous.text += text;
    else lines.push({ t: Math.max(0, Math.floor(Number(segment.start) || 0)), text });
  }
  return lines;
}

function languageOf(answer: Record<string, unknown>): { lang: string; p: number } {
  const { language_probabilities: probabilities, detected_language_probability: p } = answer;
  const [likeliest] = Object.entries(isRecord(probabilities) ? probabilities : {})
    .map(([lang, p]) => ({ lang, p: Number(p) }))
    .sort((a, b) => b.p - a.p);
  if (likeliest) return likeliest;
  const name = String(answer.detected_language || answer.language || "").toLowerCase();
  return { lang: LANG_NAMES[name] ?? name, p: typeof p === "number" ? p : 1 };
}
