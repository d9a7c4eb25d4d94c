import type { MeetingRecord } from "../record/index.ts";

/** What the safeguards need of the meeting store. */
export type CurrentMeeting = {
  cur: MeetingRecord | null;
  /** Answers false when the file could not be written; the record lives on in memory. */
  save(meeting: MeetingRecord): boolean;
};

/** The meeting that records now; one that is being finished is none. */
export function recordingNow({ cur }: Pick<CurrentMeeting, "cur">): MeetingRecord | null {
  return cur?.status === "recording" ? cur : null;
}
