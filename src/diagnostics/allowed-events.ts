import { isRecord } from "../base/is-record.ts";
import type { LogLevel } from "../base/log.ts";
import { scrub } from "./scrub.ts";

/** Decides which of the application's events may leave this computer, and what of each: never a person's words. */

/** One event as it waits for the maker's server and as the server gets it. */
export type DiagUploadRecord = {
  at: string;
  ev: string;
  level: LogLevel;
  fields: Record<string, boolean | number | string>;
  meetingId?: string;
};

/** One event of the file that a person sends to support. */
export type ExportRecord = { ts: string | null; lvl: LogLevel; ev: string } & Record<string, unknown>;

/** The areas whose events may leave the app log. A new area stays on this computer until it is named here. */
const MAY_LEAVE =
  /^(?:(?:meeting|permissions?|capture|app|engine|proc|updater|helper|diag|client|server|upload|sync|speech|keyboard|reminder|network)(?:[._-].*)?|ui\.screen|ui\.tap|usage\.first_open|usage\.session|usage\.feature|usage\.analytics)$/s;
const UPLOADED_NAME = /^[a-z][a-z0-9_.]{2,47}$/;
const UPLOADED_TEXT = /^[A-Za-z0-9_.:+/-]{1,48}$/;
const EXPORTED_FIELD = /^[A-Za-z][A-Za-z0-9_]{0,31}$/;
const MEETING_ID = /^[0-9a-f-]{36}$/i;

/** Never exported or uploaded, whatever they hold: fields of these names tend to carry a person's words. */
const DENIED_FIELDS = new Set([
  "text",
  "transcript",
  "title",
  "body",
  "content",
  "summary",
  "name",
  "email",
  "note",
  "notes",
  "line",
  "lines",
  "prompt",
  "query",
  "windowtitle",
  "label",
  "token",
  "secret",
  "key",
  "password",
  "audio",
  "pcm",
  "attendees",
  "subject",
  "message_body",
  "window",
  "mail",
  "wav",
  "data",
  "blob",
  "attendee",
  "message",
  "caption",
  "description",
  "file",
  "path",
  "url",
  "address",
  "phone",
]);

/** All that an upload may carry, by the feature whose events carry it. */
const UPLOADED_FIELDS = new Set([
  // Meeting start and stop, build, permissions, engine and account state.
  "via",
  "auto",
  "app",
  "bundle",
  "surface",
  "countdown",
  "frontApp",
  "reason",
  "kind",
  "elapsed",
  "afterMs",
  "ms",
  "segments",
  "words",
  "mic",
  "screen",
  "version",
  "build",
  "sig",
  "team",
  "dist",
  "release",
  "os",
  "arch",
  "state",
  "status",
  "code",
  "engine",
  "paused",
  "sys",
  "count",
  "serverId",
  "localId",
  "caller",
  "retry",
  "pending",
  "perm",
  "signedIn",
  "guest",
  "lang",
  "first",
  "limitMs",
  "ok",
  // Free-space band, a whole-meeting recording cut short, crash reports.
  "disk",
  "recSecs",
  "meetSecs",
  "recording",
  "upSecs",
  // How a call ended a meeting: the call app's microphone, speaker and windows, the ending signal and its lateness.
  "callMic",
  "callSpk",
  "atS",
  "rec",
  "titleCode",
  "wins",
  "signal",
  "speechGapS",
  "micOffS",
  "spkOffS",
  "offS",
  "trailing",
  "trailingText",
  "fastMs",
  "why",
  "afterS",
  // Quick end of calls.
  "winS",
  "quickMs",
  // Audio held by End's window.
  "secs",
  // Double-tap writing, "keyboard.rewrite".
  "outcome",
  "scope",
  "dur",
  "len",
  // Reminders.
  "commitmentId",
  "lateS",
  "windowType",
  "sounding",
  "shown",
  "action",
  "capped",
  "nextInS",
  "platform",
  "winner",
  "edited",
  "tier",
  // Reminder settings.
  "enabled",
  "digest",
  "cancelled",
  "planned",
  // Microphone silence check.
  "activeS",
  "quietS",
  "floorDb",
  "levelDb",
  "peakDb",
  // Audio interruptions.
  "bg",
  "durS",
  // First run.
  "meetings",
  // Product analytics and onboarding.
  "from",
  "to",
  "n",
  "control",
  "feature",
  "src",
  "on",
  "eid",
  "screens",
  "taps",
  "phase",
  // Decision memory.
  "where",
  // Server-driven cards.
  "type",
  // Changed decisions.
  "pick",
  // Server host fallback.
  "env",
]);

const isDenied = (name: string): boolean => DENIED_FIELDS.has(name.toLowerCase());
const levelOf = (value: unknown): LogLevel => (value === "warn" || value === "error" ? value : "info");

/** Events that tell which screens and buttons a person uses, though their names begin neither with "ui." nor "usage.". */
const USAGE = new Set([
  "app.card_commit",
  "app.card_undo",
  "app.first_start",
  "app.home_shown",
  "app.onboarding",
  "reminder.action",
  "reminder.confirmed",
]);

/** Product analytics belong to an account; everything else tells only whether the application works. */
export const isAnalytics = ({ ev }: { ev: string }): boolean => /^(?:ui|usage)\./.test(ev) || USAGE.has(ev);

/** What stays here after a No to analytics: all of them but the No itself. */
export const needsYes = (record: { ev: string }): boolean =>
  isAnalytics(record) && record.ev !== "usage.analytics";

/** What of an event may go to the maker's server; null when the event stays here. Texts are taken whole or not at all. */
export function uploadable(event: {
  at: string;
  ev: unknown;
  level: unknown;
  fields: unknown;
  meetingId: unknown;
}): DiagUploadRecord | null {
  const { at, ev, level, meetingId } = event;
  if (typeof ev !== "string" || !MAY_LEAVE.test(ev) || !UPLOADED_NAME.test(ev)) return null;
  const fields: DiagUploadRecord["fields"] = {};
  for (const [name, value] of Object.entries(isRecord(event.fields) ? event.fields : {})) {
    if (!UPLOADED_FIELDS.has(name) || isDenied(name)) continue;
    if (typeof value === "boolean") fields[name] = value;
    else if (typeof value === "number" && Number.isFinite(value))
      fields[name] = Math.round(value * 1000) / 1000;
    else if (typeof value === "string" && UPLOADED_TEXT.test(value)) fields[name] = value;
  }
  const record: DiagUploadRecord = { at, ev, level: levelOf(level), fields };
  if (typeof meetingId === "string" && MEETING_ID.test(meetingId)) record.meetingId = meetingId.toLowerCase();
  return record;
}

/** A record of the app log as the exported file may show it; null when it stays here. */
export function exportable(record: unknown, homes?: string[]): ExportRecord | null {
  if (!isRecord(record)) return null;
  const { ts, lvl, ev, n: _n, ...fields } = record;
  if (typeof ev !== "string" || !MAY_LEAVE.test(ev)) return null;
  const shown: ExportRecord = {
    ts: typeof ts === "string" ? ts.slice(0, 30) : null,
    lvl: levelOf(lvl),
    ev: ev.slice(0, 48),
  };
  for (const [name, value] of Object.entries(fields)) {
    if (!EXPORTED_FIELD.test(name) || isDenied(name)) continue;
    if (typeof value === "boolean" || Number.isFinite(value)) shown[name] = value;
    else if (typeof value === "string") shown[name] = scrub(value, 120, homes);
  }
  return shown;
}
