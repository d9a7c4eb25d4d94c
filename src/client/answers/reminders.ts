import type { PersonSettings, ReminderSettings, RemindersConfig } from "../api/reminder-shapes.ts";
import { type Given, isNumber, recordIn, timeText } from "./fields.ts";

/** The server's rules for reminders of tasks, until it has given them. */
export const DEFAULT_CFG: RemindersConfig = {
  enabled: true,
  auto: false,
  maxPerDay: 5,
  quietStart: "22:00",
  quietEnd: "07:00",
  digest: true,
  workStart: "08:00",
  workEnd: "16:00",
  workDays: [0, 1, 2, 3, 4],
  singles: true,
};

/** What holds for a person who has set nothing. */
export const DEFAULT_SETTINGS: PersonSettings = {
  enabled: true,
  digest: true,
  quietStart: "22:00",
  quietEnd: "07:00",
  updatedAt: null,
};

/** The minute of the day that a clock time names. */
export function hhmm<Fallback>(text: unknown, fallback: Fallback): number | Fallback {
  const [, hour, minute] = (typeof text === "string" && /^(\d{1,2}):(\d{2})$/.exec(text)) || [];
  const isTime = hour !== undefined && Number(hour) < 24 && Number(minute) < 60;
  return isTime ? Number(hour) * 60 + Number(minute) : fallback;
}

/** A clock time with both digits of its hour; undefined for what is none. */
const clockTime = (text: unknown): string | undefined =>
  typeof text === "string" && hhmm(text, null) !== null ? text.padStart(5, "0") : undefined;

/** The rules of the server's configuration, or of a saved one; each one missing falls back. */
export function remindersIn(given: unknown): RemindersConfig {
  const { enabled, auto, maxPerDay: most, digest, workDays, singles, ...times } = recordIn(given);
  const days = Array.isArray(workDays)
    ? workDays.filter((day) => Number.isInteger(day) && day >= 0 && day <= 6)
    : [];
  return {
    enabled: enabled !== false,
    auto: auto === true,
    maxPerDay: isNumber(most) && most >= 0 ? Math.floor(most) : DEFAULT_CFG.maxPerDay,
    quietStart: clockTime(times.quietStart) ?? DEFAULT_CFG.quietStart,
    quietEnd: clockTime(times.quietEnd) ?? DEFAULT_CFG.quietEnd,
    digest: digest !== false,
    workStart: clockTime(times.workStart) ?? DEFAULT_CFG.workStart,
    workEnd: clockTime(times.workEnd) ?? DEFAULT_CFG.workEnd,
    workDays: days.length > 0 ? days : DEFAULT_CFG.workDays,
    singles: enabled !== false && singles !== false,
  };
}

/** The person's settings, with their time beside them or, as saved, among them. */
export function settingsIn(given: Given): PersonSettings {
  const set = recordIn(given.reminders ?? given);
  return { ...DEFAULT_SETTINGS, ...settingsPatch(set), updatedAt: timeText(given.updatedAt) };
}

/** What of a change can be set. */
export function settingsPatch(given: Given): Partial<ReminderSettings> {
  const { enabled, digest } = given;
  const [quietStart, quietEnd] = [clockTime(given.quietStart), clockTime(given.quietEnd)];
  return {
    ...(typeof enabled === "boolean" && { enabled }),
    ...(typeof digest === "boolean" && { digest }),
    ...(quietStart && { quietStart }),
    ...(quietEnd && { quietEnd }),
  };
}

/** The rules that hold for this person. */
export function effectiveOf(config: RemindersConfig, settings: ReminderSettings): RemindersConfig {
  return {
    ...config,
    singles: config.enabled && settings.enabled,
    digest: config.digest && settings.digest,
    quietStart: settings.quietStart,
    quietEnd: settings.quietEnd,
  };
}
