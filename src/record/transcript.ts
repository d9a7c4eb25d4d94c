import type { MeetingRecord, Segment } from "./meeting-record.ts";

/** The pieces and pauses that are there: the list may have holes. */
export function piecesOf(meeting: Pick<MeetingRecord, "segments">): Segment[] {
  return (meeting.segments ?? []).filter((piece): piece is Segment => Boolean(piece));
}

/** Every line with its time mark, a line each. */
export function transcriptText(meeting: Pick<MeetingRecord, "segments">): string {
  return piecesOf(meeting)
    .flatMap((piece) => (piece.lines ?? []).map((line) => `[${mmss(line.t)}] ${line.text}`))
    .join("\n");
}

/** The words of the transcript; each line's time mark counts as one. */
export function wordCount(meeting: Pick<MeetingRecord, "segments">): number {
  let words = 0;
  for (const piece of piecesOf(meeting))
    for (const line of piece.lines ?? []) words += 1 + line.text.split(/\s+/).filter(Boolean).length;
  return words;
}

/** The language of a text by its share of Arabic letters. */
export function langOf(text: string): "ar" | "en" | "mixed" {
  const letters = text.match(/\p{L}/gu)?.length ?? 0;
  if (letters === 0) return "en";
  const arabic = text.match(/[\u0600-\u06FF]/g)?.filter((c) => /\p{L}/u.test(c)).length ?? 0;
  const share = arabic / letters;
  return share > 0.6 ? "ar" : share < 0.1 ? "en" : "mixed";
}

/** Minutes and seconds, with the minutes running on past the hour: 65:07. */
export function mmss(seconds: number): string {
  const whole = Math.max(0, Math.floor(Number(seconds) || 0));
  return `${String(Math.floor(whole / 60)).padStart(2, "0")}:${String(whole % 60).padStart(2, "0")}`;
}

/** A length of time as people say it: 1 h 5 min, 4 min 7 s, 42 s. */
export function dur(seconds: number): string {
  const whole = Math.max(0, Math.round(Number(seconds) || 0));
  if (whole >= 3600) return `${Math.floor(whole / 3600)} h ${Math.floor((whole % 3600) / 60)} min`;
  if (whole >= 60) return `${Math.floor(whole / 60)} min ${whole % 60} s`;
  return `${whole} s`;
}
