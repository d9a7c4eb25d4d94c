import { oneOf } from "../../base/one-of.ts";
import { PHASES, text } from "../../words/live-rows.ts";
import type { LiveBadge } from "../state/index.ts";
import { attrs, langOf, obj, t, type Ui } from "./toolkit.ts";

/** The mark of a row whose meeting is in progress somewhere; null for one that is over. */
export function liveOf(row: { live?: LiveBadge | null } | null | undefined): LiveBadge | null {
  const badge = obj(row?.live);
  return oneOf(PHASES, badge.phase) ? (badge as LiveBadge) : null;
}

/** Where a press on a row leads: to the other device's meeting, to this computer's own, or to the minutes. */
export function liveRowAction(row: { id?: unknown }, badge: LiveBadge | null): string {
  if (badge?.open === "follow") return attrs("follow:open", { meetingId: row.id, any: true });
  if (badge?.open === "own") return attrs("nav", { view: "live" });
  return attrs("nav", { view: "meeting", id: row.id });
}

/** It looks like a button, but the whole row is one. */
export const liveFollowPill = (badge: LiveBadge | null, ui: Ui): string =>
  badge?.open === "follow"
    ? `<span class="pill followlive" aria-hidden="true">${t(text("followLive", langOf(ui)))}</span>`
    : "";
