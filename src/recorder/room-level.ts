import type { MeetingRecord } from "../record/index.ts";
import type { PageFunctions } from "./page-functions.ts";

type Store = {
  cur: MeetingRecord | null;
  on(event: "tick", run: (meeting: MeetingRecord) => void): unknown;
};

/**
 * Keeps the room's level on the meeting being recorded, once for each recorded second: a few numbers, never sound. By them a
 * long silence is known.
 */
export function watchRoomLevel(store: Store, page: Pick<PageFunctions, "roomLevel">): void {
  store.on("tick", (meeting) => {
    void page.roomLevel().then((evidence) => {
      if (evidence && store.cur === meeting) meeting.mic = evidence;
    });
  });
}
