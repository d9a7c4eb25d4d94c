import { isRecord } from "../../base/is-record.ts";
import type { ReminderSettings } from "../api/account-shapes.ts";
import { timeText } from "./commitment.ts";

/** The account's rules, as the server gives them to everyone. Clock times are texts: 22:00. */
export type RemindersConfig = {
  enabled: boolean;
  auto: boolean;
  maxPerDay: number;
  quietStart: string;
  quietEnd: string;
  /** One notification in the morning for the whole day. */
  digest: boolean;
  workStart: string;
  workEnd: string;
  /** 0 is Sunday. */
  workDays: number[];
  /** One notification for each task. */
  singles: boolean;
};

/** What the person set. */
export type PersonSettings = ReminderSettings & { updatedAt: string | null };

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

/** The rules of the server's configuration, or of the record inside it; each one missing falls back. */
export function configOf(given: unknown): RemindersConfig {
  const outer = isRecord(given) ? given : {};
  const rules = isRecord(outer.reminders) ? outer.reminders : "maxPerDay" in outer ? outer : {};
  const clockTime = (name: "quietStart" | "quietEnd" | "workStart" | "workEnd") =>
    hhmm(rules[name], null) === null ? DEFAULT_CFG[name] : (rules[name] as string);
  const days = Array.isArray(rules.workDays)
    ? rules.workDays.filter((day) => Number.isInteger(day) && day >= 0 && day <= 6)
    : [];
  const most = rules.maxPerDay as number;
  return {
    enabled: rules.enabled !== false,
    auto: rules.auto === true,
    maxPerDay: Number.isFinite(most) && most >= 0 ? Math.floor(most) : DEFAULT_CFG.maxPerDay,
    quietStart: clockTime("quietStart"),
    quietEnd: clockTime("quietEnd"),
    digest: rules.digest !== false,
    workStart: clockTime("workStart"),
    workEnd: clockTime("workEnd"),
    workDays: days.length > 0 ? days : DEFAULT_CFG.workDays,
    singles: rules.enabled !== false && rules.singles !== false,
  };
}

export function settingsOf(given: unknown): PersonSettings {
  const outer = isRecord(given) ? given : {};
  const set = isRecord(outer.reminders) ? outer.reminders : outer;
  const { quietStart, quietEnd } = { ...DEFAULT_SETTINGS, ...settingsPatch(set) };
  return {
    enabled: set.enabled !== false,
    digest: set.digest !== false,
    quietStart,
    quietEnd,
    updatedAt: timeText(outer.updatedAt),
  };
}

/** What of a change can be set; clock times get both digits of their hour. */
export function settingsPatch(given: Record<string, unknown>): Partial<ReminderSettings> {
  const { enabled, digest, quietStart, quietEnd } = given;
  const clockTime = (value: unknown) =>
    hhmm(value, null) === null ? undefined : (value as string).padStart(5, "0");
  const [start, end] = [clockTime(quietStart), clockTime(quietEnd)];
  return {
    ...(typeof enabled === "boolean" && { enabled }),
    ...(typeof digest === "boolean" && { digest }),
    ...(start && { quietStart: start }),
    ...(end && { quietEnd: end }),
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
