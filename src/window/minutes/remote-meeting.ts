import { localIds, type Meeting, type SharedInfo } from "../../client/index.ts";
import { blankMeeting, type MeetingRecord } from "../../record/index.ts";
import type { WindowContext } from "../context.ts";

/**
 * A meeting of the account that is not kept here, in the shape of the store's records, so that one screen draws
 * both. It stays in memory and never reaches a folder.
 */
export type RemoteMeeting = MeetingRecord & {
  /** The server's. */
  id: string;
  remote: true;
  /** The id of the organisation that the account has filed the meeting under. */
  orgIdRemote: string | null;
  deviceId: string | null;
  /** Somebody shared it with the account. */
  shared?: SharedInfo;
  inviteesRemote?: string[];
};

const MOST_INVITEES = 60;

/** A meeting as the server sends it, with its minutes. */
export function remoteMeeting({ client, store }: WindowContext, meeting: Meeting): RemoteMeeting {
  const { orgId, deviceId, context, shared } = meeting;
  const invitees = context.attendees.flatMap(({ name }) => name || []);
  const remote: RemoteMeeting = {
    ...remoteRecord(meeting),
    orgIdRemote: orgId ?? null,
    deviceId,
    ...(shared && { shared }),
    ...(invitees.length > 0 && { inviteesRemote: invitees.slice(0, MOST_INVITEES) }),
  };
  client.applyMinutes(remote, meeting, localIds(store));
  return remote;
}

/** The record of a meeting that only the server keeps. Its minutes, or what is live of it, come on top. */
export function remoteRecord({
  id,
  title = "",
  startedAt = "",
  status = "recording",
  elapsed = 0,
  rev,
}: Pick<Meeting, "id"> & Partial<Meeting>): MeetingRecord & { remote: true } {
  return {
    ...blankMeeting(id),
    remote: true,
    title,
    startedAt: Date.parse(startedAt) || 0,
    elapsed,
    status,
    server: { id, ...(rev !== undefined && { rev }) },
  };
}

/** Puts such a meeting's minutes on screen. */
export function showRemote(context: WindowContext, meeting: Meeting): void {
  const { screen } = context;
  screen.remote = remoteMeeting(context, meeting);
  screen.selected = meeting.id;
  screen.view = "meeting";
}
