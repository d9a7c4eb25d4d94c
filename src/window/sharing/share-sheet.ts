import { cutText } from "../../base/cut-text.ts";
import { withoutMarks } from "../../base/without-marks.ts";
import { errorKey, looksLikeEmail, type ShareBody } from "../../client/index.ts";
import type {
  MeetingView,
  OrgRef,
  ShareError,
  ShareSheetView,
  SharingActions,
  SuggestionView,
} from "../../ui/index.ts";
import type { Takes, WindowContext } from "../context.ts";
import { failureCode, need, Refused, unlessGone } from "../notices.ts";
import { invitedTo, NOBODY, type Suggestions, stillToChoose } from "./share-people.ts";

type Sheet = Omit<ShareSheetView, "undo" | "suggestions" | "noMatch"> & {
  suggestions: Suggestions;
  /** The address of the share that was just removed. */
  undo: string | null;
  invited: SuggestionView[];
  /** The text whose suggestions show. */
  answered: string | null;
  /** The text that was just shared with. The page may still ask for people by it, which would bring the text back. */
  shared: string | null;
  /** The text that the line of failure is about. */
  failed: string | null;
};

type SheetDeps = {
  noteFailure(kind: string, error: unknown): void;
  orgRef(id: string | null): OrgRef | null;
  /** The server has no sharing. */
  switchOff(): void;
};

type SheetActions = Takes<
  Exclude<
    Extract<keyof SharingActions, `share:${string}`>,
    "share:file" | "share:unfile" | "share:file:undo" | "share:note:close"
  >
>;

const LIMIT = 50;
const FIELD_MAX = 80;

/** What the person has typed, as the field keeps it. */
const fieldText = (value: unknown): string =>
  cutText(
    String(value ?? "")
      .replace(/\s+/g, " ")
      .trim(),
    FIELD_MAX,
  );

/** The sheet that says who may read a meeting's minutes. An answer for a sheet that was closed is dropped. */
export function createShareSheet(context: WindowContext, { noteFailure, orgRef, switchOff }: SheetDeps) {
  const { client, screen, slices } = context;
  const { api } = client;
  let open: Sheet | null = null;
  /** Grows with each question for people to choose from: of several answers the last one counts. */
  let asked = 0;

  function close(): void {
    open = null;
  }

  function sheetFor({ serverId, orgId, id }: MeetingView): Sheet {
    const me = context.me()!;
    const record = slices.minutes.recordOf(id);
    const own = me.organisations.find(({ kind }) => kind === "personal");
    return {
      meetingId: serverId!,
      status: "loading",
      items: [],
      limit: LIMIT,
      outsideAllowed: true,
      q: "",
      error: null,
      justShared: false,
      resent: false,
      busy: false,
      org: orgRef(orgId) ?? orgRef(own?.id ?? null),
      suggestions: NOBODY,
      undo: null,
      invited: invitedTo(record?.context?.calendarEvent?.attendees, me.user.email),
      answered: "",
      shared: null,
      failed: null,
    };
  }

  /** Reads the list of those who may read the minutes. When that fails, an earlier list stays. */
  async function readShares(sheet: Sheet): Promise<void> {
    try {
      const { items, limit, outsideAllowed } = await api.listShares(sheet.meetingId);
      Object.assign(sheet, {
        status: "ready",
        ...(sheet.status === "error" && { error: null }),
        items,
        limit: limit ?? LIMIT,
        outsideAllowed,
      });
    } catch (error) {
      noteFailure("load", error);
      if (open !== sheet || sheet.status === "ready") return;
      if (failureCode(error) === "not_found") {
        close();
        switchOff();
      } else Object.assign(sheet, { status: "error", error: "shareFailed" satisfies ShareError });
    }
  }

  /** Reads whom the server suggests for the text in the field. The person may type on meanwhile. */
  async function readPeople(sheet: Sheet): Promise<void> {
    const mine = ++asked;
    const { q } = sheet;
    try {
      const people = await api.shareSuggestions(sheet.meetingId, q);
      if (mine === asked) Object.assign(sheet, { suggestions: people, answered: q });
    } catch (error) {
      noteFailure("load", error);
      // With an empty field the person isn't looking for anybody.
      if (mine === asked && q) sheet.error = "shareFailed";
    }
  }

  const load = (sheet: Sheet) => Promise.all([readShares(sheet), readPeople(sheet)]);

  async function start(meetingId: unknown): Promise<void> {
    const id = String(meetingId);
    const meeting = context.me() && slices.minutes.meetingView(slices.minutes.recordOf(id)?.id ?? id);
    if (!meeting?.canShare || !meeting.serverId) return;
    const sheet = sheetFor(meeting);
    open = sheet;
    screen.notice = null;
    context.push();
    await load(sheet);
  }

  async function ask(typed: unknown): Promise<void> {
    const sheet = open;
    if (!sheet) return;
    const q = fieldText(typed);
    const { shared } = sheet;
    sheet.shared = null;
    if (q && q === shared) return;
    sheet.q = q;
    if (sheet.failed !== q) sheet.error = null;
    await readPeople(sheet);
  }

  /** Takes away what the sheet says of the last press. */
  function clearMessages(sheet: Sheet): void {
    Object.assign(sheet, { error: null, justShared: false, resent: false, undo: null });
  }

  /** Makes one change to the list. Answers whether it was made, and the sheet is still open. */
  async function change(
    sheet: Sheet,
    kind: "create" | "remove",
    call: () => Promise<unknown>,
  ): Promise<boolean> {
    clearMessages(sheet);
    sheet.busy = true;
    context.push();
    try {
      await call();
      return open === sheet;
    } catch (error) {
      noteFailure(kind, error);
      sheet.error = errorKey(error);
      return false;
    } finally {
      sheet.busy = false;
    }
  }

  const create = (sheet: Sheet, body: ShareBody) =>
    change(sheet, "create", () => api.createShare(sheet.meetingId, body));

  /** Whom to share with: a suggested person, or an address. Nothing else that was typed leaves the window. */
  function bodyOf({ ref, email, q }: Readonly<Record<"ref" | "email" | "q", unknown>>): ShareBody | null {
    if (typeof ref === "string" && ref) return { ref: cutText(ref, 64) };
    const address = [email, q].map((value) => withoutMarks(String(value ?? ""))).find(looksLikeEmail);
    return address ? { email: address.trim().toLowerCase() } : null;
  }

  async function add({ ref, email, q }: { ref?: unknown; email?: unknown; q?: unknown }): Promise<void> {
    const sheet = open;
    if (!sheet || sheet.busy) return;
    clearMessages(sheet);
    if (q !== undefined) sheet.q = fieldText(q);
    const text = sheet.q;
    const body = bodyOf({ ref, email, q });
    if (!body) {
      Object.assign(sheet, { error: "invalidEmail" satisfies ShareError, failed: text });
      return;
    }
    if (!(await create(sheet, body))) {
      sheet.failed = text;
      return;
    }
    Object.assign(sheet, { justShared: true, shared: text, q: "" });
    await load(sheet);
  }

  async function remove(shareId: unknown): Promise<void> {
    const sheet = open;
    const share = sheet?.items.find(({ id }) => id === shareId);
    if (!sheet || sheet.busy || !share) return;
    const isRemoved = await change(sheet, "remove", () =>
      api.deleteShare(sheet.meetingId, share.id).catch(unlessGone),
    );
    if (!isRemoved) return;
    sheet.items = sheet.items.filter((item) => item !== share);
    sheet.undo = share.email?.toLowerCase() ?? null;
    await load(sheet);
  }

  async function undo(): Promise<void> {
    const sheet = open;
    if (!sheet?.undo || sheet.busy) return;
    if (await create(sheet, { email: sheet.undo })) await load(sheet);
  }

  async function resend(shareId: unknown): Promise<void> {
    const sheet = open;
    const share = sheet?.items.find(({ id }) => id === shareId);
    if (!sheet || sheet.busy || share?.kind !== "email" || !share.email) return;
    if (!(await create(sheet, { email: share.email, resend: true }))) return;
    sheet.resent = true;
    await load(sheet);
  }

  async function forgetRecipient(recentId: unknown): Promise<void> {
    const sheet = open;
    if (!sheet) return;
    const id = cutText(String(recentId), 64);
    try {
      if (!sheet.org) throw new Refused("bad_request");
      await api.forgetShareRecipient(sheet.org.id, id).catch(unlessGone);
      const { recent } = sheet.suggestions;
      sheet.suggestions = { ...sheet.suggestions, recent: recent.filter((one) => one.recentId !== id) };
    } catch (error) {
      noteFailure("forget", error);
      clearMessages(sheet);
      sheet.error = "shareFailed";
    }
  }

  const actions: SheetActions = {
    "share:open"(payload) {
      need(payload, "meetingId");
      return start(payload.meetingId);
    },
    "share:edit"({ q }) {
      if (open) Object.assign(open, { q: fieldText(q), error: null, failed: null });
    },
    "share:query": ({ q }) => ask(q),
    "share:add": add,
    "share:remove"(payload) {
      need(payload, "shareId");
      return remove(payload.shareId);
    },
    "share:undo": undo,
    "share:resend"(payload) {
      need(payload, "shareId");
      return resend(payload.shareId);
    },
    "share:forget"(payload) {
      need(payload, "recentId");
      return forgetRecipient(payload.recentId);
    },
    "share:close": close,
  };

  return {
    actions,
    close,
    view(): ShareSheetView | null {
      if (!open) return null;
      const { invited, answered, shared, failed, ...sheet } = open;
      const suggestions = stillToChoose(sheet.suggestions, sheet.items, invited);
      const { status, busy, error, q } = sheet;
      // A text with "@" in it is an address, which nobody expects to find among the suggestions.
      const isName = q !== "" && q === answered && !q.includes("@");
      const isSettled = status === "ready" && !busy && !error;
      const noMatch = isSettled && isName && Object.values(suggestions).every((list) => list.length === 0);
      return { ...sheet, undo: sheet.undo !== null, suggestions, noMatch };
    },
  };
}
