import { randomBytes } from "node:crypto";
import type { AnalyticsSettings } from "../app/index.ts";
import type { LogFields } from "../base/log.ts";
import registry from "./analytics-registry.json" with { type: "json" };

/** The build's own switch of all product analytics. */
export const ENABLED: boolean = true;
/** Whether the person lets the maker know which screens and buttons they use. */
export const sharesUsage = (settings: AnalyticsSettings | undefined): boolean =>
  ENABLED && settings?.off !== true;
export const LIMITS = registry.limits;

export type UsageEvent = keyof typeof registry.events;
export type ControlId = keyof typeof registry.controls;

/** Only what the registry lists of an event, in its order. */
export function shape(event: UsageEvent, fields: LogFields): LogFields {
  const known = registry.events[event].map((name) => [name, fields[name]] as const);
  return Object.fromEntries(known.filter(([, value]) => value !== undefined && value !== null));
}

export const boundedMs = (ms: number, max: number): number => Math.round(within(ms, max));
export const boundedCount = (count: number): number => Math.floor(within(count, LIMITS.count_max));

/** A clock that was set back makes negative times. */
const within = (value: number, max: number): number => Math.min(max, Math.max(0, value || 0));

const ALPHABET = "abcdefghijklmnopqrstuvwxyz0123456789";

/** An id for one event, by which the server counts a batch once that arrives twice. */
export const makeEid = (): string =>
  [...randomBytes(10)].map((byte) => ALPHABET[byte % ALPHABET.length]).join("");
