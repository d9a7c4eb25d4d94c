import { isRecord } from "../../base/is-record.ts";
import { oneOf } from "../../base/one-of.ts";
import type { Commitment, CommitmentWindow } from "../api/commitment-shapes.ts";
import { textOrNull } from "../mapping/field-rules.ts";

export const OPEN: readonly Commitment["status"][] = ["proposed", "scheduled", "snoozed"];
/** The kinds that the server can draft a mail for. */
export const DRAFT_KINDS: readonly Commitment["kind"][] = ["send", "follow_up"];
export const DISMISS_REASONS = ["not_mine", "not_a_task", "not_needed"] as const;

export const KINDS = ["do", "send", "follow_up", "waiting_on", "attend", "health"] as const;
const STATUSES = ["proposed", "scheduled", "snoozed", "done", "dismissed", "expired"] as const;
const TIERS = ["auto", "confirm", "list_only"] as const;
const SOURCES = ["minutes", "live_card", "manual", "shared_minutes"] as const;
const WINDOWS = ["exact", "part_of_day", "relative", "deadline", "none"] as const;

/** What an item added here is called until the server has answered. */
const LOCAL = "local-";
export const localId = (opId: string): string => LOCAL + opId.slice(0, 36);
export const isLocal = (id: string): boolean => id.startsWith(LOCAL);

export const isId = (id: unknown): id is string =>
  typeof id === "string" && /^[A-Za-z0-9_.:-]{1,64}$/.test(id);

/** The value when it is a moment as the server writes one. */
export function timeText(value: unknown): string | null {
  const isTime =
    typeof value === "string" && /^\d{4}-\d{2}-\d{2}T/.test(value) && Number.isFinite(Date.parse(value));
  return isTime ? value : null;
}

/** An item with exactly its fields, whoever it comes from; undefined for what is none. */
export function clean(given: unknown): Commitment | undefined {
  if (!isRecord(given) || !isId(given.id)) return undefined;
  const kind = oneOf(KINDS, given.kind) ?? "do";
  const isHealth = kind === "health";
  return {
    id: given.id,
    meetingId: isId(given.meetingId) ? given.meetingId : null,
    meetingStartedAt: timeText(given.meetingStartedAt),
    source: sourceOf(given.source),
    text: textOrNull(given.text, 500) ?? "",
    kind,
    ownerKind: given.ownerKind === "other" ? "other" : "me",
    ownerName: textOrNull(given.ownerName, 80),
    counterpart: textOrNull(given.counterpart, 80),
    window: windowOf(given.window),
    remindAt: timeText(given.remindAt),
    tier: oneOf(TIERS, given.tier) ?? "confirm",
    status: oneOf(STATUSES, given.status) ?? "proposed",
    snoozedUntil: timeText(given.snoozedUntil),
    doneAt: timeText(given.doneAt),
    hideOnLockScreen: given.hideOnLockScreen === true || isHealth,
    reminderOff: given.reminderOff === true,
    pinned: given.pinned === true || isHealth,
    rev: Number.isFinite(given.rev) ? (given.rev as number) : 0,
    updatedAt: timeText(given.updatedAt),
    ...(given.local === true && { local: true }),
  };
}

function sourceOf(given: unknown): Commitment["source"] {
  const { kind, atS } = isRecord(given) ? given : {};
  const second = typeof atS === "number" || (typeof atS === "string" && atS.trim()) ? Number(atS) : -1;
  return {
    kind: oneOf(SOURCES, kind) ?? "manual",
    atS: Number.isFinite(second) && second >= 0 ? Math.floor(second) : null,
  };
}

function windowOf(value: unknown): CommitmentWindow {
  const given = isRecord(value) ? value : {};
  const matching = (pattern: RegExp, text: unknown) =>
    typeof text === "string" && pattern.test(text) ? text : null;
  return {
    type: oneOf(WINDOWS, given.type) ?? "none",
    startAt: timeText(given.startAt),
    endAt: timeText(given.endAt),
    day: matching(/^\d{4}-\d{2}-\d{2}$/, given.day),
    tz: textOrNull(given.tz, 64),
    phraseCode: matching(/^[a-z_]{1,40}$/, given.phraseCode),
    floating: given.floating === true,
    approximate: given.approximate === true,
  };
}
