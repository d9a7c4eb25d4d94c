import { attempt } from "../base/attempt.ts";
import { localIds, type Meeting } from "../client/index.ts";
import type { MeetingRecord } from "../record/index.ts";
import type { MeetingView, MinutesActions } from "../ui/index.ts";
import type { Takes, WindowContext } from "./context.ts";
import { Refused } from "./notices.ts";
import { type RemoteMeeting, remoteRecord } from "./remote-meeting.ts";
import { unbuilt } from "./unbuilt.ts";

export type Minutes = {
  actions: Takes<keyof MinutesActions>;
  forget?(): void;
  /** The minutes screen's meeting; null when neither this computer nor the server's answer holds it. */
  meetingView(id: string): MeetingView | null;
  /** The record of a local id; null when there is none, or it can't be read. */
  tryLoad(id: string): MeetingRecord | null;
  /** This computer's copy of a meeting, named by either of its ids. */
  localIdOf(id: string): string | null;
  /** Fails where the server doesn't have the meeting yet. */
  serverIdOf(id: string): string;
  fromServer(meeting: Meeting): RemoteMeeting;
};

/** One meeting's minutes, and what can be done with them. */
export function createMinutes({ store, screen }: WindowContext): Minutes {
  const tryLoad = (id: string) => attempt(() => store.load(id)) ?? null;
  const localIdOf = (id: string) => (tryLoad(id) ? id : (localIds(store)(id) ?? null));

  return {
    actions: unbuilt(),
    meetingView: () => null,
    tryLoad,
    localIdOf,
    serverIdOf(id) {
      if (screen.remote?.id === id) return id;
      const local = localIdOf(id);
      const sid = local && tryLoad(local)?.server?.id;
      if (!sid) throw new Refused("conflict");
      return sid;
    },
    fromServer: (meeting) => ({
      ...remoteRecord(meeting),
      orgNameRemote: "",
      orgIdRemote: meeting.orgId ?? null,
      deviceId: meeting.deviceId ?? null,
    }),
  };
}
