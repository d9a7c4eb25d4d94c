import {
  bellOf,
  type Commitment,
  DRAFT_KINDS,
  dueMs,
  fireAt,
  quickTimes,
  type RemindersConfig,
} from "../../client/index.ts";
import type { QuickTimesView, UpcomingRow } from "../../ui/index.ts";
import { dateOf } from "../../words/on-time.ts";

const iso = (ms: number) => new Date(ms).toISOString();
const isoOrNull = (ms: number | null) => (ms === null ? null : iso(ms));

/** A task as Home's list of what is coming shows it. */
export function upcomingRow(task: Commitment): UpcomingRow {
  const { id, text, kind, status, meetingId, pinned, source, reminderOff } = task;
  return {
    ...{ id, text, kind, status, meetingId, pinned },
    bell: bellOf(task),
    at: isoOrNull(fireAt(task)) ?? task.remindAt,
    dueAt: isoOrNull(dueMs(task)),
    atS: source.atS,
    canDraft: DRAFT_KINDS.includes(kind) && status !== "done" && !task.local,
    muted: reminderOff,
  };
}

/** The times offered beside a reminder's time field. */
export function quickView(now: number, config: RemindersConfig): QuickTimesView {
  const { todayAfterWork, tomorrowMorning, weekEnd } = quickTimes(now, config);
  return {
    todayAfterWork: isoOrNull(todayAfterWork),
    tomorrowMorning: iso(tomorrowMorning),
    weekEnd: iso(weekEnd),
  };
}

/** The instant that the window names; without a zone it is a time of this computer. */
export function instantOf(value: unknown): string | undefined {
  return typeof value === "string" ? dateOf(value)?.toISOString() : undefined;
}
