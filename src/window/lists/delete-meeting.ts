import { ApiError } from "../../client/index.ts";
import type { WindowContext } from "../context.ts";
import { failureCode, info, need, Refused, unlessGone } from "../notices.ts";
import { dropRows } from "./change-rows.ts";

const OFFLINE = "The meeting could not be deleted. Try again when you are online.";
const IN_USE = "The meeting could not be deleted. Close its files in other programs, then try again.";

/** Deletes one meeting: on the server first, so that without a connection nothing is gone anywhere. */
export function createMeetingDeletion(context: WindowContext) {
  const { client, store, screen, slices, log } = context;

  function leaveLists(ids: ReadonlySet<string | null>, isCounted: boolean): void {
    dropRows(context, ({ id }) => ids.has(id));
    const home = slices.home.page();
    if (home && isCounted) home.total = Math.max(0, home.total - 1);
    if (ids.has(screen.remote?.id ?? null)) screen.remote = null;
    if (ids.has(screen.selected)) screen.selected = null;
    if (screen.view === "meeting" && !screen.selected) screen.view = "home";
  }

  return async (payload: { readonly meetingId?: unknown }): Promise<{ ok: boolean } | undefined> => {
    if (!context.me()) return undefined;
    need(payload, "meetingId");
    const id = String(payload.meetingId);
    slices.sharing.refuseShared(id);
    const current = context.current();
    if (current && (current.id === id || current.server?.id === id)) throw new Refused("conflict");

    const own = slices.minutes.recordOf(id);
    const sid = own ? own.server?.id : id;
    try {
      if (sid) await client.api.deleteMeeting(sid).catch(unlessGone);
      // On a slow line people press again, and the first press has removed it meanwhile.
      if (own && slices.minutes.recordOf(own.id)) await store.remove(own.id, context.trash);
    } catch (error) {
      log("meeting-delete-failed", { code: failureCode(error) });
      const text = error instanceof ApiError ? OFFLINE : IN_USE;
      screen.notice = { kind: "error", code: "meeting_not_deleted", text };
      return { ok: false };
    }
    leaveLists(new Set([id, own?.id ?? id, sid ?? id]), sid !== undefined);
    screen.notice = info("meeting_deleted", "Meeting deleted.");
    // The person sees it gone at once; what takes its place in the lists may come later.
    const news = [
      slices.onTime.otRefresh(),
      slices.home.refreshHome({ quiet: true }),
      screen.view === "meetings" && slices.meetingsList.mlRefresh(),
    ];
    void Promise.all(news).then(context.push);
    return { ok: true };
  };
}
