import { isRecord } from "../../base/is-record.ts";
import { oneOf } from "../../base/one-of.ts";
import { UUID } from "../../base/uuid.ts";
import { CARD_KEY } from "../api/followup-endpoints.ts";
import { clamp } from "../mapping/field-rules.ts";
import { ACCOUNT_HASH } from "./account-hash.ts";
import { createRowFile, MAX_ROWS } from "./row-file.ts";

/**
 * An answer to a card that the server has not taken yet. Its phase:
 * - held: it can still be undone
 * - ready: it goes as soon as the card's earlier answers have
 * - sending
 * - retry, offline: it waits to go again
 */
export type CardOutboxRow = {
  account: string;
  serverMeetingId: string;
  cardId: string;
  type: string;
  action: string;
  /** Stays the same however often the answer goes: the server counts it once. */
  key: string;
  createdAt: number;
  holdUntil: number;
  /** Retries already made. */
  tries: number;
  phase: (typeof PHASES)[number];
  option?: string;
  /** It takes an earlier answer back. */
  undo?: true;
  /** It makes the card leave the window. */
  leaves?: true;
  /** How long the card is put away for. */
  seconds?: number;
};

const PHASES = ["held", "ready", "sending", "retry", "offline"] as const;

const ACTION = /^[a-z0-9][a-z0-9_-]{0,31}$/;
const PATTERNS = {
  account: ACCOUNT_HASH,
  serverMeetingId: UUID,
  cardId: /^[A-Za-z0-9][A-Za-z0-9._:-]{0,63}$/,
  action: ACTION,
  key: CARD_KEY,
} as const;

/** The answer with its fields checked, or undefined when it lacks one that it can't go without. */
export function cardOutboxRow(given: unknown): CardOutboxRow | undefined {
  if (!isRecord(given)) return undefined;
  const fits = (pattern: RegExp, value: unknown) => typeof value === "string" && pattern.test(value);
  if (!Object.entries(PATTERNS).every(([name, pattern]) => fits(pattern, given[name]))) return undefined;
  const row = given as CardOutboxRow;
  const isSnooze = Number.isInteger(row.seconds) && row.seconds! >= 1 && row.seconds! <= 86_400;
  return {
    account: row.account,
    serverMeetingId: row.serverMeetingId.toLowerCase(),
    cardId: row.cardId,
    type: fits(/^[a-z][a-z0-9_]{1,39}$/, row.type) ? row.type : "other",
    action: row.action,
    key: row.key,
    createdAt: Number.isFinite(row.createdAt) ? row.createdAt : 0,
    holdUntil: Number.isFinite(row.holdUntil) ? row.holdUntil : 0,
    tries: Math.trunc(clamp(0, 9, row.tries)),
    phase: oneOf(PHASES, row.phase) ?? "ready",
    ...(fits(ACTION, row.option) && { option: row.option }),
    ...(row.undo === true && { undo: true }),
    ...(row.leaves === true && { leaves: true }),
    ...(isSnooze && { seconds: row.seconds }),
  };
}

export const createOutboxStore = (file: string) =>
  createRowFile(file, cardOutboxRow, (rows) => rows.slice(-MAX_ROWS));
