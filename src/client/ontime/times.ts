import { timeText } from "../answers/fields.ts";
import { DEFAULT_CFG, hhmm } from "../answers/reminders.ts";
import type { Commitment } from "../api/commitment-shapes.ts";
import type { RemindersConfig } from "../api/reminder-shapes.ts";
import { OPEN } from "./commitment.ts";

/**
 * When On Time's tasks are due, and where their reminders move to, in the time of this computer. Days are calendar days:
 * one of them may have 23 or 25 hours.
 */

const HOUR = 3_600_000;

/** The local midnight that begins a day, or another day counted from it. */
export function startOfDay(ms: number, daysLater = 0): number {
  return clockTimeOn(ms, daysLater, 0);
}

/** When an item reminds; null when it doesn't. */
export function fireAt({ status, snoozedUntil, remindAt }: Commitment): number | null {
  if (status === "snoozed") return moment(snoozedUntil || remindAt);
  return status === "scheduled" ? moment(remindAt) : null;
}

/** The moment by which items are ordered and grouped. */
export function dueMs(item: Commitment): number | null {
  const { day, endAt, startAt } = item.window;
  const noon = day ? new Date(`${day}T12:00:00`).getTime() : Number.NaN;
  return (
    fireAt(item) ??
    moment(item.remindAt) ??
    moment(endAt) ??
    moment(startAt) ??
    (Number.isNaN(noon) ? null : noon)
  );
}

/**
 * What an item's row shows:
 * - stopped: the person stopped its reminders
 * - on: it reminds
 * - off: a reminder is suggested, but not set
 */
type Bell = "stopped" | "on" | "off" | "none";

export function bellOf(item: Commitment): Bell {
  if (item.reminderOff && OPEN.includes(item.status)) return "stopped";
  if (item.status === "proposed") return item.tier === "list_only" ? "none" : "off";
  return fireAt(item) === null ? "none" : "on";
}

/** Where a snooze without a time moves an item; the server does the same. */
export function snoozeDefault(now: number, config: RemindersConfig = DEFAULT_CFG): number {
  const date = new Date(now);
  const minute = date.getHours() * 60 + date.getMinutes();
  const isWorkday = config.workDays.includes(date.getDay());
  const [start, end] = [hhmm(config.workStart, 8 * 60), hhmm(config.workEnd, 16 * 60)];
  const inAnHour = now + HOUR;
  if (isWorkday && minute >= start && minute < Math.min(end, 15 * 60)) return inAnHour;
  if (minute >= 15 * 60 && minute < 19 * 60) return clockTimeOn(now, 0, 19 * 60);
  // Where work begins late, nine may have passed before it does.
  if (isWorkday && minute < start) return minute < 9 * 60 ? clockTimeOn(now, 0, 9 * 60) : inAnHour;
  return nextWorkday(now, config);
}

/**
 * The time of a snooze to which that rule would do no good: it never reminds earlier than planned, nor within the hour.
 * Undefined: the rule holds, and the server finds the same time by itself.
 */
export function laterSnooze(item: Commitment, now: number, config?: RemindersConfig): number | undefined {
  const planned = fireAt(item) ?? 0;
  const usual = snoozeDefault(now, config);
  return usual > planned && usual >= now + HOUR ? undefined : Math.max(now, planned) + HOUR;
}

type QuickTimes = { todayAfterWork: number | null; tomorrowMorning: number; weekEnd: number };

/** The times offered beside a time field. */
export function quickTimes(now: number, config: RemindersConfig = DEFAULT_CFG): QuickTimes {
  const afterWork = clockTimeOn(now, 0, hhmm(config.workEnd, 16 * 60) + 15);
  const isWorkday = (daysLater: number) =>
    config.workDays.includes(new Date(startOfDay(now, daysLater)).getDay());
  const lastWorkday = Array.from({ length: 15 }, (_, days) => days).find(
    (days) => isWorkday(days) && !isWorkday(days + 1) && clockTimeOn(now, days, 9 * 60) > now,
  );
  return {
    todayAfterWork: afterWork > now ? afterWork : null,
    tomorrowMorning: clockTimeOn(now, 1, 9 * 60),
    weekEnd: lastWorkday === undefined ? nextWorkday(now, config) : clockTimeOn(now, lastWorkday, 9 * 60),
  };
}

export function healthIn(items: unknown): boolean {
  return Array.isArray(items) && items.some((item) => item?.kind === "health");
}

function nextWorkday(now: number, { workDays }: RemindersConfig): number {
  for (let days = 1; days <= 8; days++)
    if (workDays.includes(new Date(startOfDay(now, days)).getDay())) return clockTimeOn(now, days, 9 * 60);
  return startOfDay(now, 1);
}

/** A minute of a day, counted from the day of a moment. */
export function clockTimeOn(ms: number, daysLater: number, minute: number): number {
  const day = new Date(ms);
  return new Date(day.getFullYear(), day.getMonth(), day.getDate() + daysLater, 0, minute).getTime();
}

function moment(text: string | null): number | null {
  const time = timeText(text);
  return time === null ? null : Date.parse(time);
}
