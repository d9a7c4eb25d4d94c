import { clockTimeOn, hhmm, type RemindersConfig } from "../client/index.ts";

type QuietHours = Pick<RemindersConfig, "quietStart" | "quietEnd">;

/** Where the account names no hours. */
const START = 22 * 60;
const END = 7 * 60;

/**
 * In the account's quiet hours only a task that was set for a clock time reminds; one for "the morning" or a deadline waits
 * for their end. Where both ends are the same, there are no quiet hours.
 */
export function inQuiet(ms: number, { quietStart, quietEnd }: QuietHours): boolean {
  const minute = minuteOf(ms);
  const [start, end] = [hhmm(quietStart, START), hhmm(quietEnd, END)];
  if (start <= end) return minute >= start && minute < end;
  return minute >= start || minute < end;
}

/** When the quiet hours of a moment are over. */
export function quietEndAfter(ms: number, { quietEnd }: Pick<QuietHours, "quietEnd">): number {
  const end = hhmm(quietEnd, END);
  const today = clockTimeOn(ms, 0, end);
  return today > ms ? today : clockTimeOn(ms, 1, end);
}

/** The minute of the local day. */
export function minuteOf(ms: number): number {
  const date = new Date(ms);
  return date.getHours() * 60 + date.getMinutes();
}
