import { isRecord } from "../../base/is-record.ts";
import { singleFlight } from "../../base/single-flight.ts";
import { isGuest, type SharedInfo } from "../../client/index.ts";
import type { OrgRef, ShareNote, SharingActions } from "../../ui/index.ts";
import type { Arrived, Takes, WindowContext } from "../context.ts";
import { changeRows, dropRows } from "../lists/change-rows.ts";
import { need, Refused } from "../notices.ts";

type SharedDeps = {
  noteFailure(kind: string, error: unknown): void;
  orgRef(id: string | null | undefined): OrgRef | null;
};

type FilingActions = Takes<"share:file" | "share:unfile" | "share:file:undo" | "share:note:close">;

const GONE = [403, 404, 410];
const REMEMBERED = 200;
const PAGE = 100;

/**
 * What others shared with the account. Its minutes are never kept on this computer, only its rows in the lists: those go
 * when the sharer withdraws the meeting.
 */
export function createSharedMeetings(context: WindowContext, { noteFailure, orgRef }: SharedDeps) {
  const { client, screen, slices } = context;
  const { api } = client;
  let note: ShareNote | null = null;
  /** New shares that the person hasn't heard of. */
  const waiting = new Set<string>();
  const told = new Set<string>();

  function sharedInfo(id: string): SharedInfo | null {
    if (screen.remote?.id === id && screen.remote.shared) return screen.remote.shared;
    const rows = [...slices.home.rows(), ...slices.meetingsList.rows()];
    const row = rows.find((one) => one.id === id && one.shared);
    return row?.shared ?? null;
  }

  const isOnScreen = (id: string) => screen.view === "meeting" && screen.remote?.id === id;

  function drop(id: string, { wasOpen, wasFiled }: { wasOpen: boolean; wasFiled: boolean }): void {
    const shared = sharedInfo(id);
    const org = orgRef(shared?.filedOrgId);
    const home = slices.home.page();
    if (home && shared) {
      home.total = Math.max(0, home.total - 1);
      home.sharedTotal = Math.max(0, home.sharedTotal - 1);
    }
    dropRows(context, (row) => row.id === id);
    leaveScreen(id);
    if (wasOpen) note = { kind: "accessRemoved" };
    else if (wasFiled && org) note = { kind: "revoked", org, name: nameOf(shared) };
  }

  function leaveScreen(id: string): void {
    if (screen.remote?.id === id) {
      screen.remote = null;
      if (screen.view === "meeting") screen.view = "home";
    }
    if (screen.selected === id) screen.selected = null;
  }

  /** What the window shows at once; the server's own lists follow. */
  function refile(id: string, filedOrgId: string | null): void {
    changeRows(context, (row) =>
      row.id === id && row.shared ? { ...row, shared: { ...row.shared, filedOrgId } } : row,
    );
    const { remote } = screen;
    if (remote?.id === id && remote.shared) remote.shared = { ...remote.shared, filedOrgId };
    const news = [
      slices.home.refreshHome({ quiet: true }),
      screen.view === "meetings" && slices.meetingsList.mlRefresh(),
    ];
    void Promise.all(news).then(context.push);
  }

  /** Files a shared meeting under an organisation of the account, or under none. */
  async function file(
    { meetingId, orgId }: Arrived<SharingActions["share:file"]>,
    { isQuiet = false } = {},
  ): Promise<{ ok: boolean; unchanged?: true }> {
    const id = String(meetingId);
    const shared = sharedInfo(id);
    const org = orgId === null ? null : orgRef(String(orgId));
    if (!shared || isGuest(context.me()) || (orgId !== null && !org)) throw new Refused("bad_request");
    const before = orgRef(shared.filedOrgId);
    if (shared.filedOrgId === (org?.id ?? null)) return { ok: true, unchanged: true };
    try {
      await (org ? api.fileSharedMeeting(id, org.id) : api.unfileSharedMeeting(id));
    } catch (error) {
      noteFailure(org ? "file" : "unfile", error);
      note = { kind: "addFailed", org: org ?? before };
      return { ok: false };
    }
    refile(id, org?.id ?? null);
    if (isQuiet) return { ok: true };
    const back = before && ({ op: "file", orgId: before.id } as const);
    note = org
      ? { kind: "added", org, meetingId: id, undo: back ?? { op: "unfile" } }
      : { kind: "removedFromOrg", org: before, meetingId: id, ...(back && { undo: back }) };
    return { ok: true };
  }

  function undoFiling() {
    const { undo, meetingId } = note ?? {};
    note = null;
    if (!undo || !meetingId) return undefined;
    return file({ meetingId, orgId: undo.op === "file" ? undo.orgId : null }, { isQuiet: true });
  }

  /** Tells the person of new shares. Never during a meeting, where others may see the screen. */
  const notifyShares = singleFlight(async () => {
    for (const id of waiting) {
      if (context.current()) return;
      waiting.delete(id);
      if (told.has(id)) continue;
      told.add(id);
      if (told.size > REMEMBERED) told.delete(told.values().next().value!);
      const shared = sharedInfo(id) ?? (await readShared(id));
      const name = nameOf(shared);
      if (name) context.sharedNote({ id, name });
    }
  });

  /** Finds shares that were withdrawn while this computer wasn't listening, and takes them out of the lists. */
  const dropWithdrawn = singleFlight(async () => {
    const ids = new Set<string>();
    let cursor: string | null = null;
    do {
      const page = await api.listMeetings({ shared: "me", limit: PAGE, cursor });
      for (const { id } of page.items) ids.add(id);
      cursor = page.nextCursor;
    } while (cursor);
    dropRows(context, ({ id, shared }) => Boolean(shared) && !ids.has(id));
  });

  const readShared = (id: string) =>
    api.getMeeting(id).then(
      ({ shared }) => shared ?? null,
      () => null,
    );

  const actions: FilingActions = {
    "share:file"(payload) {
      need(payload, "meetingId", "orgId");
      return file({ ...payload, orgId: String(payload.orgId) });
    },
    "share:unfile"(payload) {
      need(payload, "meetingId");
      return file({ ...payload, orgId: null });
    },
    "share:file:undo": undoFiling,
    "share:note:close"() {
      note = null;
    },
  };

  return {
    actions,
    note: () => note,
    clearNote() {
      note = null;
    },
    refuseShared(id: string): void {
      if (sharedInfo(id)) throw new Refused("forbidden");
    },
    dropIfGone(id: string, error: unknown): boolean {
      const isGone = isRecord(error) && GONE.includes(Number(error.status));
      if (!isGone || !sharedInfo(id)) return false;
      noteFailure("list", error);
      drop(id, { wasOpen: true, wasFiled: false });
      return true;
    },
    dropAllShared(): void {
      dropRows(context, ({ shared }) => Boolean(shared));
      const { remote } = screen;
      if (remote?.shared) drop(remote.id, { wasOpen: isOnScreen(remote.id), wasFiled: false });
    },
    dropWithdrawn: () => dropWithdrawn().catch((error: unknown) => noteFailure("list", error)),
    onShareChanged({ id, shared, filed }: { id: string; shared: boolean; filed?: true }): void {
      if (shared) waiting.add(id);
      else {
        waiting.delete(id);
        drop(id, { wasOpen: isOnScreen(id), wasFiled: filed === true });
        context.push();
      }
      slices.follow.lookAgain();
    },
    notifyShares,
    forget(): void {
      note = null;
      waiting.clear();
      told.clear();
    },
  };
}

const nameOf = (shared: SharedInfo | null): string => shared?.by.name || shared?.by.email || "";
