import type { Meetings } from "../../meetings/index.ts";
import type { MeetingRecord } from "../../record/index.ts";

/** Writes a finished meeting's files without a notification: its minutes are no news. The mark never reaches the disk. */
export function persistQuietly(store: Meetings, record: MeetingRecord): void {
  Object.defineProperty(record, "quiet", { value: true, configurable: true, enumerable: false });
  try {
    store.persist(record);
  } finally {
    delete record.quiet;
  }
}
