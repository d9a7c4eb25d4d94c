import type { Actions, PageActions, Payload } from "../state/index.ts";

type Every = Actions & PageActions;
/** The keys that an action can't do without. */
type Needed<Of> = Of extends object
  ? { [Key in keyof Of]-?: Record<never, never> extends Pick<Of, Key> ? never : Key }[keyof Of]
  : never;

export type Kind = "text" | "number" | "flag" | "text or null";

/** What each action needs in its payload; the types hold the list to the actions themselves. */
export const NEEDS: {
  [Name in keyof Every as Needed<Payload<Name>> extends never ? never : Name]: Record<
    Needed<Payload<Name>>,
    Kind
  >;
} = {
  // The account
  signin: { provider: "text" },
  "account:delete:reason": { code: "text" },
  "account:delete": { confirm: "text" },
  // The page itself
  "home:pick": { k: "text" },
  "card:menu": { cardId: "text", menu: "text" },
  "flag:open": { itemId: "text" },
  "topic:toggle": { meetingId: "text", index: "number" },
  "speaker:open": { meetingId: "text", key: "text" },
  "speaker:pick": { name: "text" },
  "meeting:delete:ask": { meetingId: "text", title: "text", startedAt: "text" },
  "settings:group": { k: "text" },
  "org:pick": { orgId: "text or null" },
  "ob:skip": { from: "text" },
  "ob:interest": { key: "text" },
  "prof:interest": { key: "text" },
  "ob:meet": { key: "text" },
  "meetings:fold": { key: "text" },
  "share:menu": { meetingId: "text", filedOrgId: "text or null" },
  "dm:menu": { meetingId: "text", priorMeetingId: "text", priorKey: "text or null", where: "text" },
  // Cards and earlier decisions
  "card:answer": { cardId: "text", action: "text" },
  "card:expand": { cardId: "text" },
  "card:collapse": { cardId: "text" },
  "card:undo": { key: "text" },
  "card:hold": { key: "text", paused: "flag" },
  "card:copy": { cardId: "text" },
  "card:open": { meetingId: "text" },
  "decision:open": { meetingId: "text" },
  "decision:unlink": { meetingId: "text", priorMeetingId: "text", priorKey: "text or null" },
  "decision:unlink:undo": { key: "text" },
  // Home
  "org:view": { orgId: "text or null" },
  "org:default": { orgId: "text" },
  search: { query: "text" },
  // The live meeting
  "live:viewAs": { viewAs: "text or null" },
  "followup:expand": { itemId: "text" },
  feedback: { itemId: "text", verdict: "text" },
  "feedback:undo": { itemId: "text" },
  asked: { itemId: "text" },
  link: { source: "text", relation: "text" },
  action: { actionId: "text", decision: "text" },
  "follow:open": { meetingId: "text" },
  "active:continue": { id: "text" },
  "active:end": { id: "text" },
  // Meetings and their minutes
  "meetings:expand": { seriesId: "text" },
  "meetings:jump": { month: "text" },
  "meeting:delete": { meetingId: "text" },
  todo: { index: "number" },
  "export:md": { meetingId: "text" },
  "export:pdf": { meetingId: "text" },
  consent: { org: "text", allow: "flag" },
  file: { id: "text", org: "text" },
  "generate:anyway": { id: "text" },
  regen: { id: "text" },
  "open:transcript": { id: "text" },
  "speaker:name": { key: "text" },
  "recap:open": { meetingId: "text" },
  "recap:lang": { lang: "text" },
  "recap:copy": { text: "text" },
  "recap:mail": { text: "text" },
  // Reminders
  "commit:done": { id: "text" },
  "commit:reopen": { id: "text" },
  "commit:snooze": { id: "text" },
  "commit:dismiss:ask": { id: "text" },
  "commit:dismiss": { id: "text" },
  "commit:mute": { id: "text" },
  "commit:unmute": { id: "text" },
  "commit:pin": { id: "text" },
  "commit:resched:open": { id: "text" },
  "commit:reschedule": { id: "text" },
  "commit:open": { id: "text" },
  "commit:moment": { id: "text" },
  "commit:focus": { id: "text" },
  "commit:add": { text: "text" },
  "commit:check": { id: "text" },
  "commit:time": { id: "text", remindAt: "text" },
  "commit:draft": { id: "text" },
  // Onboarding, permissions, settings
  "onboarding:copy": { step: "text", lang: "text" },
  "perm:request": { kind: "text" },
  "link:open": { to: "text" },
  "settings:lang": { choice: "text" },
  "ai:set": { allow: "flag" },
  "tone:save": { tone: "text" },
  "analytics:set": { on: "flag" },
  "device:revoke": { deviceId: "text" },
  "settings:server": { enabled: "flag" },
  "open:link": { key: "text" },
  // Sharing
  "share:open": { meetingId: "text" },
  "share:edit": { q: "text" },
  "share:query": { q: "text" },
  "share:remove": { shareId: "text" },
  "share:resend": { shareId: "text" },
  "share:forget": { recentId: "text" },
  "org:sharing": { orgId: "text", outside: "flag" },
  "share:file": { meetingId: "text", orgId: "text" },
  "share:unfile": { meetingId: "text" },
  nav: { view: "text" },
};

const FITS: Readonly<Record<Kind, (value: unknown) => boolean>> = {
  text: (value) => typeof value === "string",
  number: (value) => typeof value === "number",
  flag: (value) => typeof value === "boolean",
  "text or null": (value) => value === null || typeof value === "string",
};

/** What a payload lacks, as "meetingId: text"; empty when it fits. */
export function lacks(action: string, payload: Record<string, unknown>): string[] {
  const needs: Record<string, Kind> = Object.hasOwn(NEEDS, action) ? NEEDS[action as keyof typeof NEEDS] : {};
  return Object.entries(needs).flatMap(([key, kind]) =>
    FITS[kind](payload[key]) ? [] : [`${key}: ${kind}`],
  );
}
