import { type Commitment, dueMs, fireAt, OPEN, type RemindersConfig } from "../client/index.ts";
import { isHandled } from "./due.ts";
import type { ReminderItem, ReminderTable } from "./table.ts";

const DAY = 24 * 3_600_000;
const MAX_OPEN = 1000;
/** Marks outlive their items for so long: who opens a task again, or signs in again, isn't reminded twice. */
const MARK_MS = 2 * DAY;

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
  for (const [from, to] of idMoves) renameItem(table, from, to);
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
  // While nothing is known of the tasks, it stays known which ones were stopped.
  if (cfg.enabled)
    table.muted = new Set(reminding.filter(({ item }) => item.reminderOff).map(({ item }) => item.id));

  forgetMarks(table, before, { held: new Set(list.map(({ id }) => id)), now });
  const isSwitchedOn = table.singlesOn && !before.singlesOn;
  const passed = [...table.items.values()].filter(
    (item) => (isSwitchedOn || before.muted.has(item.id)) && item.at <= now && !isHandled(table, item),
  );
  for (const item of passed) settle(table, item);

  const silenced = new Set(reminding.map(({ item }) => item.id).filter((id) => !table.items.has(id)));
  const cancelled = [...before.items.values()].filter(
    (item) => !isHandled(before, item) && silenced.has(item.id),
  );
  return { passedOver: passed.length, cancelled: table.singlesOn ? 0 : cancelled.length };
}

/** A reminder has been dealt with, for its time. */
export function settle({ fired, deferred, held }: ReminderTable, { id, at }: ReminderItem): void {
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

function renameItem(table: ReminderTable, from: string, to: string): void {
  const { items, fired, deferred, created, held, muted, overflow, missed } = table;
  const item = items.get(from);
  if (item) items.set(to, { ...item, id: to });
  items.delete(from);
  for (const marks of [fired, deferred, created]) {
    const at = marks.get(from);
    if (at !== undefined) marks.set(to, at);
    marks.delete(from);
  }
  for (const marks of [held, muted, overflow, missed]) if (marks.delete(from)) marks.add(to);
}

function forgetMarks(
  table: ReminderTable,
  before: ReminderTable,
  { held, now }: { held: ReadonlySet<string>; now: number },
): void {
  const { items, fired, deferred, created } = table;
  const isOld = (at: number) => now - at > MARK_MS;
  for (const [id, at] of fired) if (!items.has(id) && !held.has(id) && isOld(at)) fired.delete(id);
  for (const [id, at] of created) if (!items.has(id) && !held.has(id) && isOld(at)) created.delete(id);
  // A new time is a new reminder: what held up the old one says nothing about it.
  const isSame = (id: string) => items.has(id) && items.get(id)!.at === before.items.get(id)?.at;
  for (const id of [...deferred.keys(), ...table.held])
    if (!isSame(id)) {
      deferred.delete(id);
      table.held.delete(id);
    }
}
