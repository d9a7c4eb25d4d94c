import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { testStore } from "../../meetings/testing/test-store.ts";
import type { MeetingRecord } from "../../record/index.ts";
import { aMeeting } from "../../record/testing/a-meeting.ts";

/** A store whose current meeting records since now, on the clock that the test moves. */
export function recordingStore(
  t: { after(run: () => void): void },
  fields: Partial<MeetingRecord> = {},
): ReturnType<typeof testStore> & { meeting: MeetingRecord } {
  const made = testStore(t);
  const meeting = aMeeting({ status: "recording", startedAt: made.clock.now(), lastSeg: false, ...fields });
  mkdirSync(join(made.store.dir(meeting.id), "segments"), { recursive: true });
  made.store.cur = meeting;
  made.store.save(meeting);
  return { ...made, meeting };
}
