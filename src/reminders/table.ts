import { readFileSync, renameSync } from "node:fs";
import { attempt } from "../base/attempt.ts";
import { errorCodeOf } from "../base/error-message.ts";
import { isRecord } from "../base/is-record.ts";
import { type Commitment, commitmentIn, type RemindersConfig, remindersIn } from "../client/index.ts";

/** One planned reminder. Times are in milliseconds. */
export type ReminderItem = {
  id: string;
  at: number;
  kind: Commitment["kind"];
  text: string;
  /** The text must not be read on a locked screen. */
  hide: boolean;
  meetingStartedAt: string | null;
  windowType: Commitment["window"]["type"];
  windowEnd: number | null;
  status: "scheduled" | "snoozed";
};

/** All that the reminders of this computer know, in memory and in a file for the next run. */
export type ReminderTable = {
  items: Map<string, ReminderItem>;
  /** The person's own open tasks, whether or not they remind. */
  open: { id: string; due: number | null; status: Commitment["status"] }[];
  /** The reminder time that an item has been dealt with for: shown, or passed over. */
  fired: Map<string, number>;
  /** Until when an item was put off. */
  deferred: Map<string, number>;
  /** Items that wait for the end of a recording. */
  held: Set<string>;
  /** When an item was added on this computer. */
  created: Map<string, number>;
  /** Tasks whose reminders the person has stopped. */
  muted: Set<string>;
  /** Whether single tasks reminded at the last plan. */
  singlesOn: boolean;
  /** The day that `count` and `overflow` belong to. */
  day: string;
  count: number;
  /** Items that fell due after the day had its full number. */
  overflow: Set<string>;
  /** How many of those the person has been told of. */
  overflowTold: number;
  /** The last day with each summary. */
  missedShown: string;
  digestDay: string;
  /** Whether the account has a phone; null: not known. */
  hasPhone: boolean | null;
  cfg: RemindersConfig;
};

export const emptyTable = (): ReminderTable => tableOf({});

/** What the last run left. One that can't be read is set aside, and `isBroken` says so. */
export function readTable(file: string, now: number): { table: ReminderTable; isBroken: boolean } {
  try {
    const saved: unknown = JSON.parse(readFileSync(file, "utf8"));
    if (isRecord(saved) && saved.v === 1 && isRecord(saved.items))
      return { table: tableOf(saved), isBroken: false };
  } catch (error) {
    if (errorCodeOf(error) === "ENOENT") return { table: emptyTable(), isBroken: false };
  }
  attempt(() => renameSync(file, `${file}.corrupt-${now}`));
  return { table: emptyTable(), isBroken: true };
}

/** The table as its file holds it. */
export function contentOf({ items, overflow, held, muted, ...table }: ReminderTable): string {
  const names = (set: Set<string>) => Object.fromEntries([...set].map((id) => [id, true]));
  return JSON.stringify({
    v: 1,
    ...table,
    items: Object.fromEntries(items),
    fired: Object.fromEntries(table.fired),
    deferred: Object.fromEntries(table.deferred),
    created: Object.fromEntries(table.created),
    held: names(held),
    muted: names(muted),
    overflow: [...overflow],
  });
}

const numberOr = <Other>(value: unknown, other: Other): number | Other =>
  typeof value === "number" && Number.isFinite(value) ? value : other;

function tableOf(saved: Record<string, unknown>): ReminderTable {
  const entries = (value: unknown) => Object.entries(isRecord(value) ? value : {});
  const times = (value: unknown) =>
    new Map(entries(value).filter((entry): entry is [string, number] => Number.isFinite(entry[1])));
  const names = (value: unknown) => new Set(entries(value).map(([id]) => id));
  const list = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
  const day = (value: unknown) => (typeof value === "string" ? value : "");
  return {
    items: new Map(entries(saved.items).flatMap(([id, item]) => itemIn(item).map((one) => [id, one]))),
    open: list(saved.open).flatMap((item) => {
      const task = isRecord(item) && commitmentIn(item);
      return task ? [{ id: task.id, due: numberOr(item.due, null), status: task.status }] : [];
    }),
    fired: times(saved.fired),
    deferred: times(saved.deferred),
    held: names(saved.held),
    created: times(saved.created),
    muted: names(saved.muted),
    singlesOn: saved.singlesOn !== false,
    day: day(saved.day),
    count: numberOr(saved.count, 0),
    overflow: new Set(list(saved.overflow).filter((id) => typeof id === "string")),
    overflowTold: numberOr(saved.overflowTold, 0),
    missedShown: day(saved.missedShown),
    digestDay: day(saved.digestDay),
    hasPhone: typeof saved.hasPhone === "boolean" ? saved.hasPhone : null,
    cfg: remindersIn(saved.cfg),
  };
}

/** A planned reminder as it was saved; none without its time. */
function itemIn(saved: unknown): ReminderItem[] {
  if (!isRecord(saved)) return [];
  const task = commitmentIn({ ...saved, window: { type: saved.windowType } });
  const at = numberOr(saved.at, null);
  if (!task || at === null) return [];
  const { id, kind, text, meetingStartedAt, window } = task;
  return [
    {
      ...{ id, at, kind, text, meetingStartedAt },
      hide: saved.hide !== false,
      windowType: window.type,
      windowEnd: numberOr(saved.windowEnd, null),
      status: task.status === "snoozed" ? "snoozed" : "scheduled",
    },
  ];
}
