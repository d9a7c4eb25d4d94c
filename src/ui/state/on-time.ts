import type { Commitment, CommitmentPatch } from "../../client/api/commitment-shapes.ts";
import type { Group } from "../../client/ontime/groups.ts";

/** Home's list of what the person has promised, with its reminders. */
export type UpcomingView = {
  enabled: true;
  groups: { key: Group; items: UpcomingRow[] }[];
  /** The system shows no notifications. */
  notif: "denied" | null;
  /** The form for a new task is open, and for which kind. */
  adding: false | "work" | "health";
  /** The rows whose time is being changed, which a notification led to, and which ask why they are dismissed. */
  resched: string | null;
  focus: string | null;
  dismiss: string | null;
  /** Grows with every click on a notification: the list comes into view again. */
  seq: number;
  quick: QuickTimesView | null;
  /** The person has turned reminders off. */
  off: boolean;
  offFailed: boolean;
  toast: { kind: "stopped"; id: string } | null;
};

export type UpcomingRow = Pick<Commitment, "id" | "text" | "kind" | "status" | "meetingId" | "pinned"> & {
  /** "stopped" by the person; "off": suggested, but not set. */
  bell: "stopped" | "on" | "off" | "none";
  /** When the reminder comes. */
  at: string | null;
  dueAt: string | null;
  /** The second of the meeting at which the task was said. */
  atS: number | null;
  canDraft: boolean;
  muted: boolean;
};

/** The times offered beside a time field. */
export type QuickTimesView = {
  /** Null once it has passed. */
  todayAfterWork: string | null;
  tomorrowMorning: string;
  weekEnd: string;
};

/** Above the first section of the minutes: the tasks found in them, to be confirmed with their times. */
export type ReminderStrip = {
  items: {
    id: string;
    text: string;
    at: string | null;
    atS: number | null;
    checked: boolean;
  }[];
  /** One is about medicine. */
  health: boolean;
  quick: QuickTimesView | null;
};

/** A mail that the server drafts for a task. */
export type CommitmentDraft = {
  id: string;
  status: "loading" | "ready" | "error";
  subject: string;
  body: string;
  copied?: true;
};

export type OnTimeSettings = {
  enabled: boolean;
  digest: boolean;
  /** Clock times, as 22:00. */
  quietStart: string;
  quietEnd: string;
  /** What could not be saved. */
  failed: "enabled" | "digest" | "quiet" | null;
};

/** A time is an ISO instant, or a local time without a zone as a field gives it: 2026-03-01T09:00. */
export type OnTimeActions = {
  "commit:done": { id: string };
  "commit:reopen": { id: string };
  "commit:snooze": { id: string; remindAt?: string };
  "commit:dismiss:ask": { id: string };
  "commit:dismiss:close": { id?: string } | undefined;
  "commit:dismiss": { id: string; reason?: NonNullable<CommitmentPatch["reason"]> };
  "commit:mute": { id: string };
  "commit:unmute": { id: string };
  "commit:toast:undo": { id?: string } | undefined;
  "commit:toast:close": undefined;
  "commit:pin": { id: string; on?: boolean };
  "settings:ontime": { enabled?: boolean; digest?: boolean; quietStart?: string; quietEnd?: string };
  "commit:remind:on": undefined;
  "commit:resched:open": { id: string };
  "commit:resched:close": { id?: string } | undefined;
  "commit:reschedule": { id: string; remindAt?: string; when?: string };
  "commit:open": { id: string };
  "commit:moment": { id: string };
  "commit:show": undefined;
  "commit:focus": { id: string };
  "commit:add:open": { kind?: "work" | "health" } | undefined;
  "commit:add:close": undefined;
  "commit:add": { text: string; when?: string; kind?: "do" | "health" };
  "commit:check": { id: string; on?: boolean };
  "commit:time": { id: string; remindAt: string };
  "commit:confirm": { meetingId?: string; times?: Record<string, string> } | undefined;
  "commit:draft": { id: string };
  "commit:draft:close": { id?: string } | undefined;
  "commit:draft:copy": { id?: string } | undefined;
  "commit:draft:mail": { id?: string } | undefined;
};
