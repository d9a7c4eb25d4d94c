import { attempt } from "../../base/attempt.ts";
import type { Meetings } from "../../meetings/index.ts";
import type { MeetingRecord } from "../../record/index.ts";

/** Every meeting of this computer that can be read. */
export function allMeetings(store: Meetings): MeetingRecord[] {
  return store.list().flatMap(({ id }) => attempt(() => store.load(id)) ?? []);
}

/** The loaded meeting that stands for one of the server's, also while its creation has no answer yet. */
export function byServerId(store: Meetings, serverId: string): MeetingRecord | undefined {
  for (const record of store.cache.values())
    if (record.server?.id === serverId || record.server?.pendingId === serverId) return record;
  return undefined;
}

/** From a server id to this computer's. The meetings are read only when somebody asks. */
export function localIds(store: Meetings): (serverId: string) => string | undefined {
  let isRead = false;
  return (serverId) => {
    if (!isRead) allMeetings(store);
    isRead = true;
    return byServerId(store, serverId)?.id;
  };
}
