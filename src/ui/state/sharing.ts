import type { OrgRef } from "./minutes.ts";

/** Who may read a meeting's minutes, and the field that adds somebody. */
export type ShareSheetView = {
  /** The server's id. */
  meetingId: string;
  status: "loading" | "ready" | "error";
  items: ShareEntry[];
  limit: number;
  /** People outside the organisation may be added. */
  outsideAllowed: boolean;
  q: string;
  error: ShareError | null;
  justShared: boolean;
  resent: boolean;
  /** The removal can be taken back. */
  undo: boolean;
  busy: boolean;
  org: OrgRef | null;
  suggestions: Record<"recent" | "colleagues" | "attendees", SuggestionView[]>;
  noMatch: boolean;
};

/** Keys of the sharing words. */
export type ShareError =
  "invalidEmail" | "outsideOff" | "meetingLimit" | "dailyLimit" | "selfShare" | "shareFailed";

export type ShareEntry = { id: string; kind: "member" | "email"; name: string | null; email: string | null };

export type SuggestionView = {
  /** Empty for a person whom only this computer's calendar knows. */
  ref: string;
  kind: "member" | "email";
  name: string | null;
  email: string | null;
  inMeeting: boolean;
  /** The entry that "Remove from suggestions" forgets. */
  recentId: string | null;
  local?: true;
};

/**
 * The one line about what became of a meeting that others shared:
 * - added, removedFromOrg: the person filed it, or took it away; both can be undone
 * - addFailed: neither could be done
 * - revoked, accessRemoved: the sharer withdrew it, from an organisation's list or from the screen
 */
export type ShareNote = {
  kind: "added" | "removedFromOrg" | "addFailed" | "revoked" | "accessRemoved";
  org?: OrgRef | null;
  name?: string;
  meetingId?: string;
  undo?: { op: "file"; orgId: string } | { op: "unfile" };
};

export type SharingActions = {
  "share:open": { meetingId: string };
  "share:edit": { q: string };
  "share:query": { q: string };
  "share:add": { ref?: string; email?: string; q?: string };
  "share:remove": { shareId: string };
  "share:undo": undefined;
  "share:resend": { shareId: string };
  "share:forget": { recentId: string };
  "share:close": undefined;
  "org:sharing": { orgId: string; outside: boolean };
  "share:file": { meetingId: string; orgId: string };
  "share:unfile": { meetingId: string };
  "share:file:undo": undefined;
  "share:note:close": undefined;
  "deeplink:shared": undefined;
};
