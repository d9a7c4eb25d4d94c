import { audioPieces, type MeetingRecord } from "../record/index.ts";

/**
 * What ended a recording before its call was over; on it depends whether the call is offered again. "guess": the meeting
 * seemed to be over, and nobody objected.
 */
export type EndedBy = "person" | "guess" | "guest limit";

/** The beginning of the reason with which the quick end stops a recording. */
export const QUICK_REASON = "call-ended mic and window";

/** A reason's first word, as a code. */
export const reasonToken = (reason: string): string =>
  (reason.trim().split(/\s+/)[0] ?? "")
    .toLowerCase()
    .replaceAll("-", "_")
    .replace(/[^a-z0-9_]/g, "") || "unknown";

/** Whether the call watch itself ended the recording. The quick end isn't part of it. */
export const isEndOfWatch = (reason: string): boolean =>
  !reason.startsWith(QUICK_REASON) &&
  ["call_ended", "app_quit", "new_call", "4h_limit"].includes(reasonToken(reason));

export function endedBy({ silenceEnd }: MeetingRecord, reason: string): EndedBy {
  if (reason === "guest_limit") return "guest limit";
  const isGuess =
    ["silent", "slept"].includes(reason) || reason.startsWith(QUICK_REASON) || silenceEnd?.auto === true;
  return isGuess ? "guess" : "person";
}

/** What told that the meeting was over. */
export function endSignalOf(reason: string): string {
  const token = reasonToken(reason);
  if (reason.startsWith(QUICK_REASON)) return "mic_window";
  if (token !== "call_ended") return token;
  if (reason.includes("window")) return "window_gone";
  return reason.includes("no audio") ? "released_60s" : token;
}

/** The recorded second at which the last words ended, of the pieces that began before `before`. */
export function lastSpeechEnd(meeting: MeetingRecord, before = Number.POSITIVE_INFINITY): number | null {
  const ends = audioPieces(meeting)
    .filter(({ status, lines, t0 }) => status === "done" && lines.length > 0 && t0 < before)
    .map(({ t0, dur }) => t0 + dur);
  return ends.length > 0 ? Math.max(...ends) : null;
}
