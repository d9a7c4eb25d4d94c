import { blankMeeting, type MeetingRecord } from "../meeting-record.ts";
import { type MeetingSummary, SUMMARY } from "../meeting-summary.ts";
import type { Segment } from "../piece.ts";

/** A finished meeting with nothing in it; a test names only what it is about. */
export const aMeeting = (fields: Partial<MeetingRecord> = {}): MeetingRecord => ({
  ...blankMeeting("2026-11-03-0900"),
  title: "Budget",
  date: "Tuesday, November 3, 2026",
  startedAt: new Date(2026, 10, 3, 9, 0).getTime(),
  ...fields,
});

/** Minutes with nothing in them; a test names only what it is about. */
export const aSummary = (fields: Partial<MeetingSummary> = {}): MeetingSummary => ({
  ...SUMMARY.blank(),
  ...fields,
});

/** A transcribed piece; without lines it heard nothing. */
export function aPiece(fields: Partial<Segment> = {}): Segment {
  return { i: 0, file: null, t0: 0, dur: 3, lines: [], status: "done", at: 0, ...fields };
}
