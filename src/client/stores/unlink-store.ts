import { UUID } from "../../base/uuid.ts";
import { isNumber, neededFields, recordIn } from "../answers/fields.ts";
import { ACCOUNT_HASH } from "./account-hash.ts";
import { createRowFile, MAX_ROWS } from "./row-file.ts";

/** The server's name for one decision of an earlier meeting. */
export const PRIOR_KEY = /^[0-9a-f]{16}$/;

/**
 * The server linked a decision to one of an earlier meeting, and the person said that it isn't the same. The answer is kept
 * here until the server has heard it, without any words of a meeting.
 */
export type UnlinkRow = {
  accountId: string;
  meetingId: string;
  priorMeetingId: string;
  priorKey: string;
  where: "live" | "minutes";
  /** When it was first owed. */
  at: number;
};

const NEEDED = {
  accountId: ACCOUNT_HASH,
  meetingId: UUID,
  priorMeetingId: UUID,
  priorKey: PRIOR_KEY,
};

function unlinkRow(given: unknown): UnlinkRow | undefined {
  const { where, at, ...others } = recordIn(given);
  const ids = neededFields(others, NEEDED);
  return ids && { ...ids, where: where === "minutes" ? "minutes" : "live", at: isNumber(at) ? at : 0 };
}

export const createUnlinkStore = (file: string) =>
  createRowFile(file, unlinkRow, (rows) => rows.slice(0, MAX_ROWS));
