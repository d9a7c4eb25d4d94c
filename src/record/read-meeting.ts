import { isRecord } from "../base/is-record.ts";
import { blankMeeting, blankSummary } from "./blank-meeting.ts";
import type { MeetingRecord } from "./meeting-record.ts";

/**
 * A stored record as its type says it is. Only this application writes these files, each whole; but one of years ago lacks
 * fields that every reader relies on by now.
 */
export function readMeeting(stored: unknown): MeetingRecord | undefined {
  if (!isRecord(stored)) return undefined;
  const { context: _unsettled, ...blank } = blankMeeting("");
  const { segments, summary } = stored;
  const pieces: unknown[] = Array.isArray(segments) ? segments : [];
  // Changed, not copied: a long meeting has thousands of pieces, and lists read many meetings.
  for (const piece of pieces) if (isRecord(piece)) piece.lines ??= [];
  return {
    ...blank,
    ...stored,
    segments: pieces,
    summary: isRecord(summary) ? { ...blankSummary(), ...summary } : null,
  } as MeetingRecord;
}
