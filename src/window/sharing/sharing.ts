import { diagCode, isGuest } from "../../client/index.ts";
import { type OrgRef, SHARED, type SharingActions, type UiState } from "../../ui/index.ts";
import type { Arrived, Shown, Takes, WindowContext } from "../context.ts";
import { need, Refused } from "../notices.ts";
import { createShareSheet } from "./share-sheet.ts";
import { createSharedMeetings } from "./shared-meetings.ts";

export type Sharing = {
  actions: Takes<keyof SharingActions>;
  state(shown: Shown): Pick<UiState, "share" | "shareNote" | "sharedAsk">;
  forget(): void;
  /** Fails for a meeting that somebody shared with the account: it may only be read. */
  refuseShared(id: string): void;
  /** The server has no sharing. */
  isOff(): boolean;
  /** Whether a failure means that somebody withdrew this meeting; it then leaves every list, and the person is told. */
  dropIfGone(id: string, error: unknown): boolean;
  /** Nothing is shared with the account any more. */
  dropAllShared(): void;
  /** Asks which shares there still are, after a time in which one may have been withdrawn. */
  dropWithdrawn(): Promise<void>;
  /** The account's event stream tells of a share. */
  onShareChanged(change: { id: string; shared: boolean; filed?: true }): void;
  /** Tells the person of new shares, once each and never during a meeting. */
  notifyShares(): Promise<void>;
  clearNote(): void;
  /** The organisation whose sharing switch could not be saved. */
  saveFailure(): string | null;
  clearSaveFailure(): void;
  /** For diagnostics: what failed, without a name, an address or a title. */
  noteFailure(kind: string, error: unknown): void;
};

/** Who may read a meeting's minutes, and what others shared with the account. */
export function createSharing(context: WindowContext): Sharing {
  const { client, screen, slices } = context;
  const { api } = client;
  let isOff = false;
  let notSaved: string | null = null;
  /** Grows when a link asks for "Shared with me": the page then chooses it. */
  let sharedAsk = 0;

  const noteFailure = (kind: string, error: unknown) =>
    context.report("client.share_failed", { kind, code: diagCode(error) }, "warn");

  function orgRef(id: string | null | undefined): OrgRef | null {
    const org = context.me()?.organisations.find((one) => one.id === id);
    return org ? { id: org.id, name: org.name, kind: org.kind } : null;
  }

  const meetings = createSharedMeetings(context, { noteFailure, orgRef });
  const sheet = createShareSheet(context, {
    noteFailure,
    orgRef,
    switchOff() {
      isOff = true;
    },
  });

  /** Whether the members of a company may share outside it: its administrators decide. */
  async function allowOutside(payload: Arrived<SharingActions["org:sharing"]>): Promise<{ ok: boolean }> {
    need(payload, "orgId");
    const org = context.me()?.organisations.find(({ id }) => id === payload.orgId);
    if (org?.kind !== "company" || org.role !== "admin") throw new Refused("forbidden");
    notSaved = null;
    const outside = payload.outside === true;
    try {
      const { shareOutside = outside } = await api.setOrgSharing(org.id, outside);
      const me = context.me()!;
      const organisations = me.organisations.map((one) =>
        one.id === org.id ? { ...one, shareOutside } : one,
      );
      client.setMe({ ...me, organisations });
      return { ok: true };
    } catch (error) {
      noteFailure("setting", error);
      notSaved = org.id;
      return { ok: false };
    }
  }

  /** A link asked for what others shared. */
  async function showShared(): Promise<void> {
    if (!context.me() || isGuest(context.me())) return;
    const isAwaited = slices.navigation.setOut(SHARED);
    await slices.home.refreshHome({ quiet: true });
    if (slices.home.sharedTotal() === 0 || !isAwaited()) return;
    sharedAsk++;
    Object.assign(screen, { view: "home", selected: null });
    await slices.home.setViewOrg(SHARED);
  }

  return {
    ...meetings,
    actions: {
      ...sheet.actions,
      ...meetings.actions,
      "org:sharing": allowOutside,
      "deeplink:shared": showShared,
    },
    state: ({ me }) => ({
      share: me && sheet.view(),
      shareNote: me && meetings.note(),
      ...(sharedAsk > 0 && { sharedAsk }),
    }),
    isOff: () => isOff,
    saveFailure: () => notSaved,
    clearSaveFailure() {
      notSaved = null;
    },
    noteFailure,
    forget() {
      sheet.close();
      meetings.forget();
      isOff = false;
      notSaved = null;
    },
  };
}
