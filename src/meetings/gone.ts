import type { MeetingRecord } from "../record/index.ts";
import type { Meetings } from "./meetings.ts";

/**
 * The person threw the meeting away or deleted it while it was still worked on: whoever finishes later must not
 * write it back. A deleted one is known by its record, since a new meeting may get the old id.
 */
export function isGone(store: Meetings, meeting: MeetingRecord): boolean {
  return Boolean(meeting.dropped) || store.removed.has(meeting);
}
