const ENGLISH_WORDS =
  /\b(?:the|a|to|is|and|of|i|my|what|you|it|in|me|for|check|open|stop|start|email|calendar|meeting|teams)\b/i;
const COMMONEST_WORDS = /\b(?:the|a|to|is|and|of|i|my|what|you|it|in|me|for)\b/gi;

/** A text with a lower score hardly reads like speech. */
export const LEAST_PLAUSIBLE = 0.25;

/** How much a text reads like real speech in a language, from 0 up. It decides which of two transcripts of a sound is kept. */
export function plausibility(transcript: string, lang: string): number {
  const text = transcript.trim();
  if (!text || /^no speech detected/i.test(text)) return 0;
  const words = text.split(/\s+/);
  const unique = new Set(words.map((word) => word.toLowerCase())).size / words.length;
  const latin = count(text, /[a-z]/gi);
  const arabic = count(text, /[\u0600-\u06ff]/g);
  let score = (unique * (lang === "ar" ? arabic : latin)) / (latin + arabic || 1);
  if (saysPairThrice(words)) score *= 0.3;
  if (lang === "en") {
    // English letters without English words are usually Arabic heard wrongly.
    if (!ENGLISH_WORDS.test(text)) score *= 0.6;
    score *= 1 + Math.min(0.3, 0.05 * count(text, COMMONEST_WORDS));
  }
  return score;
}

function count(text: string, pattern: RegExp): number {
  return text.match(pattern)?.length ?? 0;
}

function saysPairThrice(words: string[]): boolean {
  const said = new Map<string, number>();
  for (let i = 1; i < words.length; i++) {
    const pair = `${words[i - 1]} ${words[i]}`;
    const times = (said.get(pair) ?? 0) + 1;
    if (times === 3) return true;
    said.set(pair, times);
  }
  return false;
}
