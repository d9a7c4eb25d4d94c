import { audioPieces, type MeetingRecord, piecesOf } from "../record/index.ts";
import { UNREAD, unreadText } from "../words/missing-transcript.ts";

const QUIET_SECONDS = 600;
/** Fewer words are as good as none. */
export const HARDLY_A_WORD = 3;

/**
 * Fewer words make no minutes. The end of a meeting counts them as its record does, each line's time mark included;
 * the server is asked to read failed pieces by the bare words, since a mark says nothing of how much was understood.
 */
export const ENOUGH_WORDS = 12;

/** Pieces whose words nobody knows yet. */
export function unheardPieces(meeting: MeetingRecord): number {
  return audioPieces(meeting).filter((piece) => piece.status !== "done").length;
}

export function failedPieces(meeting: MeetingRecord): number {
  return audioPieces(meeting).filter((piece) => piece.status === "error").length;
}

/** What a meeting that came to rest lacks of its recording; the server reads on what it is owed. */
export function unreadNote(meeting: MeetingRecord): string {
  const unread = audioPieces(meeting).filter((piece) => piece.status === "error" && !piece.serverOwed);
  return unread.length > 0 ? unreadText(unread.length) : "";
}

/** Brings the line under the meeting's minutes up to date, which says what could not be read. */
export function updateUnreadNote(meeting: MeetingRecord): void {
  const others = meeting.error.replace(UNREAD, "").trim();
  meeting.error = [others, unreadNote(meeting)].filter(Boolean).join(" ");
}

/** All that was said, without time marks. */
export function saidText(meeting: MeetingRecord): string {
  return piecesOf(meeting)
    .flatMap((piece) => piece.lines)
    .map((line) => line.text)
    .join(" ");
}

export function wordsOf(meeting: MeetingRecord): number {
  return saidText(meeting).split(/\s+/).filter(Boolean).length;
}

/** A recording that says nothing about its microphone can't speak against silence. */
function micQuietFor(meeting: MeetingRecord, seconds: number): boolean {
  return !meeting.mic || (meeting.mic.quietS ?? 0) >= seconds;
}

/** Ten recorded minutes have brought hardly a word. */
export const isWordless = ({ status, elapsed, words }: MeetingRecord): boolean =>
  status === "recording" && elapsed >= QUIET_SECONDS && words < HARDLY_A_WORD;

/**
 * Nobody has spoken for ten minutes, so the recording is to end. Pieces whose words are unknown are never silence. `kept`: the
 * meeting is to go on.
 */
export function silentStopDue(meeting: MeetingRecord, kept = false): boolean {
  return (
    isWordless(meeting) &&
    !meeting.silentStopped &&
    // Nobody had a say in the quiet minutes before an interruption.
    !meeting.recovery &&
    !kept &&
    unheardPieces(meeting) === 0 &&
    micQuietFor(meeting, QUIET_SECONDS)
  );
}
