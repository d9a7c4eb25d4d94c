import type { Account } from "./consent-gates.ts";

/** A guest records without an account, as many meetings as the server gives away. */
export function isGuest(me: Account): boolean {
  return me?.user.kind === "guest";
}

/** The meetings that a guest may still start; null for an account, and when the server did not say. */
export function guestLeft(me: Account): number | null {
  return me && isGuest(me) ? (me.user.guestMeetingsLeft ?? null) : null;
}

/** Whether the server gave a guest's free meeting back, because the recording was only a short try. */
export function sampleKept(before: Account, after: Account): boolean {
  if (!isGuest(before) || !isGuest(after) || before!.user.id !== after!.user.id) return false;
  return (guestLeft(after) ?? 0) > (guestLeft(before) ?? 0);
}
