import { attempt } from "../base/attempt.ts";
import type { MeetingRecord } from "../record/index.ts";

export type StoredMeetings = {
  list(): { id: string; status: string }[];
  load(id: string): MeetingRecord;
  saveQuietly(meeting: MeetingRecord): boolean;
};

/**
 * At launch: puts something right in the meetings that the last run left unfinished, and answers the ids of those
 * that changed. One that can't be read or saved is tried again at the next launch.
 */
export function changeInterrupted(
  store: StoredMeetings,
  change: (meeting: MeetingRecord) => boolean,
): string[] {
  const rows = attempt(() => store.list()) ?? [];
  const changed = (id: string): boolean => {
    const meeting = store.load(id);
    return change(meeting) && store.saveQuietly(meeting);
  };
  return rows
    .filter(({ id, status }) => status === "interrupted" && attempt(() => changed(id)))
    .map(({ id }) => id);
}
