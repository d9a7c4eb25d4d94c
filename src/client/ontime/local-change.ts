/*
 * Works out a changed copy of a task from the operation alone and leaves the given one untouched.
 * The list of operations also serves to check the queued changes read from disk.
 */
import type { Commitment, CommitmentOp } from "../api/commitment-shapes.ts";
import { fireAt } from "./times.ts";

export const OPS: readonly CommitmentOp[] = [
  "confirm",
  "reschedule",
  "snooze",
  "done",
  "reopen",
  "dismiss",
  "mute",
  "unmute",
  "pin",
  "unpin",
];

/** A task of On Time as it stands at once, before the server has heard of the change. `remindAt`: its new reminder's time. */
export function changed(
  item: Commitment,
  op: CommitmentOp,
  remindAt: string | null,
  now: number,
): Commitment {
  switch (op) {
    case "done":
      return { ...item, status: "done", doneAt: new Date(now).toISOString() };
    case "snooze":
      return { ...item, status: "snoozed", snoozedUntil: remindAt, reminderOff: false };
    case "confirm":
    case "reschedule": {
      // Without any reminder time, new, stored or derived, the status stays: a proposed task that
      // is confirmed remains proposed.
      const reminds = remindAt || item.remindAt || fireAt(item) !== null;
      return {
        ...item,
        status: reminds ? "scheduled" : item.status,
        ...(remindAt && { remindAt, snoozedUntil: null }),
        reminderOff: false,
      };
    }
    case "reopen":
      // The status from before it was done isn't kept, so it is derived from the reminder.
      return { ...item, status: item.remindAt ? "scheduled" : "proposed", doneAt: null };
    case "dismiss":
      return { ...item, status: "dismissed" };
    case "mute":
    case "unmute":
      return { ...item, reminderOff: op === "mute" };
    case "pin":
    case "unpin":
      // A `health` task stays pinned even after `unpin`.
      return { ...item, pinned: op === "pin" || item.kind === "health" };
  }
}
