import { errorCodeOf, messageOf } from "../base/error-message.ts";
import type { MeetingRecord } from "../record/index.ts";
import { STORAGE } from "../words/safeguards.ts";

const FAILED = { save: "Could not save to your meetings folder: ", move: "Could not move the meeting: " };
export type ExportFailure = keyof typeof FAILED;

/** Takes what the last export had to say out of the meeting's error line: the next one begins. */
export function forgetFailedExport(meeting: MeetingRecord): void {
  const { error } = meeting;
  const starts = Object.values(FAILED).flatMap((text) => (error.includes(text) ? [error.indexOf(text)] : []));
  meeting.error = starts.length > 0 ? error.slice(0, Math.min(...starts)).trimEnd() : error;
}

/** Adds to the meeting's error line why its files could not be written or moved. */
export function sayFailedExport(meeting: MeetingRecord, what: ExportFailure, error: unknown): void {
  const isFull = errorCodeOf(error) === "ENOSPC";
  const why = isFull ? STORAGE.full.en : messageOf(error, what === "move" ? 100 : 120);
  meeting.error = `${meeting.error} ${FAILED[what]}${why}`.trimStart();
}
