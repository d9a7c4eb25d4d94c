import { isRecord } from "../../base/is-record.ts";
import { UUID } from "../../base/uuid.ts";
import { ACCOUNT_HASH } from "./account-hash.ts";
import { createRowFile, MAX_ROWS } from "./row-file.ts";

/** "Not the same decision", as long as the server has not heard of it. A row holds no words of a meeting. */
export type UnlinkRow = {
  accountId: string;
  meetingId: string;
  priorMeetingId: string;
  priorKey: string;
  where: "live" | "minutes";
  /** When it was first owed. */
  at: number;
};

const PATTERNS = {
  accountId: ACCOUNT_HASH,
  meetingId: UUID,
  priorMeetingId: UUID,
  priorKey: /^[0-9a-f]{16}$/,
} as const;

function unlinkRow(given: unknown): UnlinkRow | undefined {
  if (!isRecord(given)) return undefined;
  const row = given as UnlinkRow;
  const isSound = Object.entries(PATTERNS).every(
    ([name, pattern]) => typeof given[name] === "string" && pattern.test(given[name]),
  );
  if (!isSound) return undefined;
  return {
    accountId: row.accountId,
    meetingId: row.meetingId,
    priorMeetingId: row.priorMeetingId,
    priorKey: row.priorKey,
    where: row.where === "minutes" ? "minutes" : "live",
    at: Number.isFinite(row.at) ? row.at : 0,
  };
}

export const createUnlinkStore = (file: string) =>
  createRowFile(file, unlinkRow, (rows) => rows.slice(0, MAX_ROWS));
