import type { SpeechLine } from "./types.ts";

const LEAST_COPIES = 3;
const LEAST_WORDS = 3;

/**
 * How often a piece says one and the same sentence and nothing else, 0 when it does not: whisper does that with
 * sound that it does not understand. Such a text is left out, unless whisper was sure of its language.
 */
export function wholeLoop(lines: readonly SpeechLine[]): number {
  if (lines.length < LEAST_COPIES) return 0;
  const key = loopKey(lines[0]!.text);
  if (key.split(" ").length < LEAST_WORDS) return 0;
  return lines.every(({ text }) => loopKey(text) === key) ? lines.length : 0;
}

/** A sentence without what may differ between its copies: marks, case, punctuation. */
function loopKey(text: string): string {
  return text
    .normalize("NFC")
    .replace(/\p{M}/gu, "")
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, " ")
    .trim();
}
