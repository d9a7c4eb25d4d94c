import { attempt } from "../../base/attempt.ts";
import type { Meetings } from "../../meetings/index.ts";
import type { MeetingListRow, MeetingRecord } from "../../record/index.ts";

/** The meeting that stands for one of the server's, also while its creation has no answer yet. */
export function byServerId(store: Meetings, serverId: string): MeetingRecord | undefined {
  const id = localIds(store)(serverId);
  return id === undefined ? undefined : attempt(() => store.load(id));
}

/** From a server id to this computer's. */
export function localIds(store: Meetings): (serverId: string) => string | undefined {
  return (serverId) => {
    const standsForIt = ({ server }: Pick<MeetingListRow, "server">) =>
      server?.id === serverId || server?.pendingId === serverId;
    // A link that could not be saved is on the record only.
    return (store.cache.find(standsForIt) ?? store.rows.find(standsForIt))?.id;
  };
}
