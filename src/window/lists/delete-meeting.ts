import { attempt } from "../../base/attempt.ts";
import { ApiError, localIds } from "../../client/index.ts";
import type { MeetingRecord } from "../../record/index.ts";
import type { WindowContext } from "../context.ts";
import { failureCode, info, need, Refused, unlessGone } from "../notices.ts";
import { dropRows } from "./held-rows.ts";

const OFFLINE = "The meeting could not be deleted. Try again when you are online.";
const IN_USE = "The meeting could not be deleted. Close its files in other programs, then try again.";

/** Deletes one meeting: on the server first, so that without a connection nothing is gone anywhere. */
export function createMeetingDeletion(context: WindowContext) {
  const { client, store, screen, slices, log } = context;
  const { api } = client;
  const underWay = new Map<string, Promise<{ ok: boolean }>>();

  async function removeEverywhere(local: string | undefined, sid: string | undefined): Promise<void> {
    if (sid) await api.deleteMeeting(sid).catch(unlessGone);
    if (local) await store.remove(local, context.trash);
  }

  /** Of a record that the disk has damaged enough is known to delete all that lies around it. */
  function damaged(id: string): MeetingRecord | null {
    const own = [id, localIds(store)(id)].find((one) => one && store.isDamaged(one));
    return (own && attempt(() => store.known(own))) || null;
  }

  function forget(isGone: (id: string | null) => boolean, isCounted: boolean): void {
    dropRows(context, ({ id }) => isGone(id));
    const home = slices.home.page();
    if (home && isCounted) home.total = Math.max(0, home.total - 1);
    if (isGone(screen.remote?.id ?? null)) screen.remote = null;
    if (isGone(screen.selected)) screen.selected = null;
    if (screen.view === "meeting" && !screen.selected) screen.view = "home";
  }

  async function deleteMeeting(id: string, own: MeetingRecord | null): Promise<{ ok: boolean }> {
    const sid = own ? own.server?.id : id;
    try {
      await removeEverywhere(own?.id, sid);
    } catch (error) {
      log("meeting-delete-failed", { code: failureCode(error) });
      screen.notice = {
        kind: "error",
        code: "meeting_not_deleted",
        text: error instanceof ApiError ? OFFLINE : IN_USE,
      };
      return { ok: false };
    }
    const ids = new Set<string | null | undefined>([id, own?.id, sid].filter(Boolean));
    forget((gone) => ids.has(gone), sid !== undefined);
    screen.notice = info("meeting_deleted", "Meeting deleted.");
    // The person sees it gone at once; what takes its place in the lists may come later.
    const news = [
      slices.onTime.otRefresh(),
      slices.home.refreshHome(true),
      screen.view === "meetings" && slices.meetingsList.mlRefresh(),
    ];
    void Promise.all(news).then(context.push);
    return { ok: true };
  }

  return (payload: { readonly meetingId?: unknown }): Promise<{ ok: boolean }> | undefined => {
    if (!context.me()) return undefined;
    need(payload, "meetingId");
    const id = String(payload.meetingId);
    slices.sharing.refuseShared(id);
    const current = context.current();
    if (current && (current.id === id || current.server?.id === id)) throw new Refused("conflict");

    const own = slices.minutes.recordOf(id) ?? damaged(id);
    const key = own?.id ?? id;
    // On a slow line the meeting stays in sight for a while, and people try again.
    const deletion = underWay.get(key) ?? deleteMeeting(id, own).finally(() => underWay.delete(key));
    underWay.set(key, deletion);
    return deletion;
  };
}
