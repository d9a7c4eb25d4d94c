import { type Commitment, dueMs, fireAt, OPEN, type RemindersConfig } from "../client/index.ts";
import { isHandled } from "./due.ts";
import type { ReminderItem, ReminderTable } from "./table.ts";

const MAX_OPEN = 1000;
/** How long it is remembered that a task was added on this computer. */
const CREATED_MS = 2 * 24 * 3_600_000;

type News = {
  list: readonly Commitment[];
  cfg: RemindersConfig;
  /** From the id that an item had here to the one that the server gave it. */
  idMoves: ReadonlyMap<string, string>;
  now: number;
};

export type Planned = {
  /** Reminders whose time had passed when they were switched on, or when their task was resumed. */
  passedOver: number;
  /** Reminders that were to come, and were switched off. */
  cancelled: number;
};

/** Plans the reminders of the account's tasks anew. */
export function planTable(table: ReminderTable, { list, cfg, idMoves, now }: News): Planned {
  const before = { ...table };
  table.cfg = cfg;
  table.singlesOn = cfg.enabled && cfg.singles;
  const own = cfg.enabled
    ? list.filter(({ ownerKind, status }) => ownerKind !== "other" && OPEN.includes(status))
    : [];
  const reminding = own.flatMap((item) => {
    const at = fireAt(item);
    return at === null ? [] : [{ item, at }];
  });
  const planned = table.singlesOn ? reminding.filter(({ item }) => !item.reminderOff) : [];
  table.open = own.slice(0, MAX_OPEN).map((item) => ({ id: item.id, due: dueMs(item), status: item.status }));
  table.items = new Map(planned.map(({ item, at }) => [item.id, itemOf(item, at)]));
  // With reminders switched off no task is looked at, and those that were stopped stay so.
  if (cfg.enabled)
    table.muted = new Set(reminding.filter(({ item }) => item.reminderOff).map(({ item }) => item.id));

  // A new time is a new reminder: what became of the old one says nothing about it.
  const isSame = (id: string) => table.items.has(id) && table.items.get(id)!.at === before.items.get(id)?.at;
  const ofSame = (marks: Map<string, number>) => new Map([...marks].filter(([id]) => isSame(id)));
  table.fired = ofSame(before.fired);
  table.deferred = ofSame(before.deferred);
  table.held = new Set([...before.held].filter(isSame));
  table.created = new Map(
    [...before.created]
      .map(([id, at]) => [idMoves.get(id) ?? id, at] as const)
      .filter(([id, at]) => table.items.has(id) || now - at < CREATED_MS),
  );

  const isSwitchedOn = table.singlesOn && !before.singlesOn;
  const passed = [...table.items.values()].filter(
    (item) => (isSwitchedOn || before.muted.has(item.id)) && item.at <= now && !isHandled(table, item),
  );
  for (const item of passed) markHandled(table, item);

  const toCome = [...before.items.values()].filter((item) => !isHandled(before, item));
  const cancelled = toCome.filter(
    ({ id }) => !table.singlesOn && reminding.some(({ item }) => item.id === id),
  );
  return { passedOver: passed.length, cancelled: cancelled.length };
}

/** A reminder has been dealt with, for its time. */
export function markHandled({ fired, deferred, held }: ReminderTable, { id, at }: ReminderItem): void {
  fired.set(id, at);
  deferred.delete(id);
  held.delete(id);
}

function itemOf(item: Commitment, at: number): ReminderItem {
  const { id, kind, text, hideOnLockScreen: hide, meetingStartedAt, window } = item;
  const windowEnd = window.endAt === null ? null : Date.parse(window.endAt);
  const status = item.status === "snoozed" ? "snoozed" : "scheduled";
  return { id, at, kind, text, hide, meetingStartedAt, windowType: window.type, windowEnd, status };
}
