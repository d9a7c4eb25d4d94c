import type { Meeting, SharedInfo } from "../client/index.ts";
import type { MeetingRecord } from "../record/index.ts";

/**
 * A meeting of the account that is not kept here, in the shape of the store's records, so that one screen draws
 * both. It stays in memory and never reaches a folder.
 */
export type RemoteMeeting = MeetingRecord & {
  /** The server's. */
  id: string;
  remote: true;
  /** Where it is filed, for the account's own eyes; empty without an organisation that the account has. */
  orgNameRemote: string;
  orgIdRemote: string | null;
  deviceId: string | null;
  /** Somebody shared it with the account. */
  shared?: SharedInfo;
  inviteesRemote?: string[];
  decisionHistory?: NonNullable<Meeting["decisionHistory"]>;
};
