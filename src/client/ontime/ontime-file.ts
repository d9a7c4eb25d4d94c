import { readFileSync, renameSync } from "node:fs";
import { atomicWrite } from "../../base/atomic-write.ts";
import { attempt } from "../../base/attempt.ts";
import type { Clock } from "../../base/clock.ts";
import { errorCodeOf } from "../../base/error-message.ts";
import { isRecord } from "../../base/is-record.ts";
import type { LogEvent, LogFields, LogLevel } from "../../base/log.ts";
import {
  boolean,
  listOf,
  number,
  oneOf,
  readAs,
  recordOf,
  type Shape,
  string,
  vital,
} from "../../base/shapes.ts";
import { commitmentsIn, isId, KINDS } from "../answers/commitment.ts";
import { isNumber } from "../answers/fields.ts";
import { remindersIn, settingsIn } from "../answers/reminders.ts";
import type { Commitment } from "../api/commitment-shapes.ts";
import type { PersonSettings, RemindersConfig } from "../api/reminder-shapes.ts";
import { ACCOUNT_HASH } from "../stores/account-hash.ts";
import { DISMISS_REASONS } from "./commitment.ts";
import { OPS } from "./local-change.ts";
import type { OwedWrite } from "./owed-writes.ts";

/** An event that diagnostics may send: ids, codes and counts only. */
export type Diag = (event: string, fields: LogFields, level: LogLevel) => void;

/** What this computer keeps of On Time between two runs: the account's tasks, and the changes still owed to the server. */
type OnTimeFile = {
  v: 1;
  /** The hash of the account whose tasks these are; absent until it is known. */
  account?: string | undefined;
  /** The list's revision. */
  rev: number;
  cfg: RemindersConfig;
  /** As the server last confirmed them. */
  settings: PersonSettings;
  items: Commitment[];
  queue: OwedWrite[];
};

export const MAX_QUEUE = 500;

const ID = vital(isId);
const TEXT = vital(string);
const CHANGE = recordOf(
  { op: vital(oneOf(...OPS)), opId: TEXT },
  { remindAt: string, reason: oneOf(...DISMISS_REASONS) },
);
const TASK = recordOf({ text: TEXT, opId: TEXT }, { remindAt: string, kind: oneOf(...KINDS) });
const SHOWN = recordOf({ deviceId: string, at: TEXT, sounding: boolean });

const KIND = oneOf("patch", "confirm", "create", "fired");
/** The owed changes, each with what the server needs of it. */
const WRITES: { [Kind in OwedWrite["kind"]]: Shape<Extract<OwedWrite, { kind: Kind }>> } = {
  patch: recordOf({ kind: oneOf("patch"), opId: TEXT, at: number, id: ID, body: vital(CHANGE) }),
  confirm: recordOf({ kind: oneOf("confirm"), opId: TEXT, at: number, ids: listOf(ID) }),
  create: recordOf({ kind: oneOf("create"), opId: TEXT, at: number, id: ID, body: vital(TASK) }),
  fired: recordOf({ kind: oneOf("fired"), opId: TEXT, at: number, id: ID, body: vital(SHOWN) }),
};
const QUEUE = listOf(
  vital((entry): entry is OwedWrite => isRecord(entry) && KIND(entry.kind) && WRITES[entry.kind](entry)),
);

/** What the file holds. One that can't be read is set aside, and the next refresh fills a new one. */
export function readOnTime(file: string, clock: Pick<Clock, "now">, diag: Diag): Partial<OnTimeFile> {
  let saved: unknown;
  try {
    saved = JSON.parse(readFileSync(file, "utf8"));
  } catch (error) {
    if (errorCodeOf(error) === "ENOENT") return {};
    attempt(() => renameSync(file, `${file}.corrupt-${clock.now()}`));
    diag("reminder.store_reset", { reason: "unreadable" }, "warn");
    return {};
  }
  if (!isRecord(saved)) return {};
  const { account, items, queue, cfg, settings, rev } = saved;
  return {
    ...(typeof account === "string" && ACCOUNT_HASH.test(account) && { account }),
    items: commitmentsIn(items),
    queue: (readAs(queue, QUEUE) ?? []).slice(0, MAX_QUEUE),
    ...(cfg !== undefined && { cfg: remindersIn(cfg) }),
    ...(isRecord(settings) && { settings: settingsIn(settings) }),
    rev: isNumber(rev) ? rev : 0,
  };
}

export function writeOnTime(file: string, content: OnTimeFile, log: LogEvent): void {
  try {
    atomicWrite(file, JSON.stringify(content), { mode: 0o600 });
  } catch (error) {
    log("ontime-save-failed", { code: errorCodeOf(error) || "write_failed" });
  }
}
