import { type MeetingWatch, type MeetingWatchDeps, pollLive, watchMeeting } from "./watch-meeting.ts";
import { type UserWatch, watchUser } from "./watch-user.ts";

export type Events = ReturnType<typeof createEvents>;

/** What the server tells without being asked, so that the window follows the account's other devices at once. */
export function createEvents(deps: MeetingWatchDeps) {
  return {
    watchMeeting: (id: string, watch: MeetingWatch) => watchMeeting(deps, id, watch),
    watchUser: (watch: UserWatch) => watchUser(deps, watch),
    pollLive: (id: string, watch: Parameters<typeof pollLive>[2]) => pollLive(deps, id, watch),
  };
}
