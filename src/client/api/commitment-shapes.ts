import type { PersonSettings } from "./reminder-shapes.ts";

/** A task of On Time, which Home lists and this computer reminds of: found in minutes and live cards, or added by hand. */
export type Commitment = {
  id: string;
  meetingId: string | null;
  meetingStartedAt: string | null;
  source: { kind: "minutes" | "live_card" | "manual" | "shared_minutes"; atS: number | null };
  text: string;
  kind: CommitmentKind;
  ownerKind: "me" | "other";
  ownerName: string | null;
  counterpart: string | null;
  window: CommitmentWindow;
  /** The reminder time that the server chose. */
  remindAt: string | null;
  tier: "auto" | "confirm" | "list_only";
  status: CommitmentStatus;
  snoozedUntil: string | null;
  doneAt: string | null;
  hideOnLockScreen: boolean;
  /** The person stopped its reminders. */
  reminderOff: boolean;
  /** The person is always reminded of it. */
  pinned: boolean;
  rev: number;
  updatedAt: string | null;
  /** Added on this computer, and not yet answered by the server. */
  local?: true;
};

type CommitmentKind = "do" | "send" | "follow_up" | "waiting_on" | "attend" | "health";
type CommitmentStatus = "proposed" | "scheduled" | "snoozed" | "done" | "dismissed" | "expired";

/** The time that was spoken of, as the server understood it. */
export type CommitmentWindow = {
  type: "exact" | "part_of_day" | "relative" | "deadline" | "none";
  startAt: string | null;
  endAt: string | null;
  day: string | null;
  tz: string | null;
  phraseCode: string | null;
  floating: boolean;
  approximate: boolean;
};

export type CommitmentList = { items: Commitment[]; rev?: number; settings?: PersonSettings };

export type CommitmentQuery = {
  status?: readonly CommitmentStatus[];
  meetingId?: string;
  from?: string;
  to?: string;
  since?: string | number;
};

/** Every write carries an `opId`, so that one sent twice is applied once. */
export type CommitmentCreate = {
  text: string;
  remindAt?: string;
  window?: Partial<CommitmentWindow>;
  kind?: CommitmentKind;
  opId: string;
};

export type CommitmentPatch = {
  op: CommitmentOp;
  remindAt?: string;
  /** Why it was dismissed. */
  reason?: "not_mine" | "not_a_task" | "not_needed";
  opId: string;
};

export type CommitmentOp =
  "confirm" | "reschedule" | "snooze" | "done" | "reopen" | "dismiss" | "mute" | "unmute" | "pin" | "unpin";

/** A reminder was shown on this device. */
export type CommitmentFired = { deviceId: string; at: string; sounding: boolean };
