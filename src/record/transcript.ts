import type { MeetingRecord } from "./meeting-record.ts";
import type { Segment } from "./piece.ts";

/** The pieces and pauses that are there: the list may have holes. */
export function piecesOf(meeting: Pick<MeetingRecord, "segments">): Segment[] {
  return meeting.segments.filter((piece): piece is Segment => Boolean(piece));
}

/** Every line with its time mark, a line each. */
export function transcriptText(meeting: Pick<MeetingRecord, "segments">): string {
  return piecesOf(meeting)
    .flatMap((piece) => piece.lines.map((line) => `[${mmss(line.t)}] ${line.text}`))
    .join("\n");
}

/** The words of the transcript; each line's time mark counts as one. */
export function wordCount(meeting: Pick<MeetingRecord, "segments">): number {
  let words = 0;
  for (const piece of piecesOf(meeting))
    for (const line of piece.lines) words += 1 + line.text.split(/\s+/).filter(Boolean).length;
  return words;
}

/** Which signs of the Arabic block are letters. */
const ARABIC = Array.from({ length: 256 }, (_, i) => /\p{L}/u.test(String.fromCharCode(0x600 + i)));

/** The language of a text by its share of Arabic letters. */
export function langOf(text: string): "ar" | "en" | "mixed" {
  let [arabic, others] = [0, 0];
  // A live pass asks this of three hours of talk: a list of all letters would hold up the event loop.
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i);
    if (code >= 0x600 && code <= 0x6ff) arabic += ARABIC[code - 0x600] ? 1 : 0;
    else if (code < 128 ? (code | 32) >= 97 && (code | 32) <= 122 : /\p{L}/u.test(text[i]!)) others++;
  }
  if (arabic + others === 0) return "en";
  const share = arabic / (arabic + others);
  return share > 0.6 ? "ar" : share < 0.1 ? "en" : "mixed";
}

/** Minutes and seconds, with the minutes running on past the hour: 65:07. */
export function mmss(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds));
  return `${String(Math.floor(whole / 60)).padStart(2, "0")}:${String(whole % 60).padStart(2, "0")}`;
}

/** A length of time as people say it: 1 h 5 min, 4 min 7 s, 42 s. */
export function dur(seconds: number): string {
  const whole = Math.max(0, Math.round(seconds));
  if (whole >= 3600) return `${Math.floor(whole / 3600)} h ${Math.floor((whole % 3600) / 60)} min`;
  if (whole >= 60) return `${Math.floor(whole / 60)} min ${whole % 60} s`;
  return `${whole} s`;
}
