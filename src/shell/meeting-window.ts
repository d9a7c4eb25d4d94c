import { join } from "node:path";
import { faultOf, messageOf } from "../base/error-message.ts";
import { isRecord } from "../base/is-record.ts";
import type { LogEvent } from "../base/log.ts";
import { singleFlight } from "../base/single-flight.ts";
import type { Desktop, DesktopWindow } from "../desktop/index.ts";
import type { MeetingRecord } from "../record/index.ts";
import { deletionWords } from "../words/delete-meeting.ts";
import type { Language } from "../words/language.ts";
import { type PageFiles, pageOptions } from "./page-files.ts";

type MeetingWindowStore = {
  cur: MeetingRecord | null;
  busy(): boolean;
  dir(id: string): string;
  load(id: string): MeetingRecord;
  folderToShow(id: string): string | undefined;
  remove(id: string, trash: (path: string) => Promise<void>): Promise<void>;
  setTodo(id: string, index: number, done: boolean): unknown;
  file(id: string, org: string): unknown;
  setCloud(org: string, allow: boolean): void;
  generateAnyway(id: string): void;
  answerLink(id: string, source: string, relation: string): unknown;
  regen(id: string, options: { isAsked: true }): Promise<unknown>;
  resume(id: string): Promise<unknown>;
  rename(id: string, title: string): unknown;
};

type MeetingWindowDeps = {
  desktop: Pick<Desktop, "app" | "windows" | "dialogs" | "files" | "clipboard">;
  pages: PageFiles;
  store: MeetingWindowStore;
  /** Shows the meeting in the app window instead; false where that isn't possible. */
  openLive(id: string): boolean;
  markdownOf(meeting: MeetingRecord): string;
  /** The address that opens a note in the owner's vault program; null without that program. */
  vaultAddress(path: string): string | null;
  stopRecording(): void;
  /** The application runs with an account: an allowed meeting goes to the maker's server. */
  hasAccount(): boolean;
  lang(): Language;
  inDock(window: DesktopWindow): DesktopWindow;
  flash(text: string, ms?: number): void;
  rebuildTray(): void;
  warn: LogEvent;
  /** For trials that look at the page. */
  onShown?: (() => void) | undefined;
  /** Deletes without asking; for checks that run by themselves, never in a release. */
  deleteUnasked?: boolean;
};

/**
 * The window that shows one meeting where the application runs without an account, even a guest's; else the app window does.
 * It is opened for a meeting, sent every change of it, and asks here for what it may do.
 */
export function createMeetingWindow(deps: MeetingWindowDeps) {
  const { desktop, store } = deps;
  let window: DesktopWindow | null = null;
  let shown: string | null = null;

  const alive = (): DesktopWindow | null => (window && !window.isDestroyed() ? window : null);

  /** Shows the page of one meeting, its canvas. */
  function openCanvas(id: string): void {
    if (deps.openLive(id)) return;
    // A notice can outlive its meeting.
    const meeting = read(id);
    if (!meeting) return;
    shown = id;
    if (alive()) sendCanvas(meeting);
    else window = make();
    window?.show();
    desktop.app.bringToFront();
    deps.onShown?.();
  }

  function make(): DesktopWindow {
    const made = deps.inDock(
      desktop.windows.create({
        width: 920,
        height: 960,
        title: "Meeting",
        insetTitleBar: { buttons: { x: 18, y: 18 } },
        background: desktop.app.prefersDark() ? "#191919" : "#ffffff",
        page: pageOptions(deps.pages),
      }),
    );
    made.excludeFromCapture(true);
    made.page.onMessage((channel, args) => {
      if (channel === "m:action") act(String(args[0]), isRecord(args[1]) ? args[1] : {});
    });
    // A page without its process stays white; the next opening makes a new window.
    made.page.on("process gone", () => made.destroy());
    made.on("closed", () => {
      if (window !== made) return;
      window = null;
      shown = null;
    });
    void made.load(deps.pages.meeting).catch(() => {});
    return made;
  }

  /** Every change of a meeting comes by here; the page gets those of the meeting it shows. */
  function sendCanvas(meeting: MeetingRecord): void {
    if (meeting.id === shown) alive()?.page.send("meeting", meeting);
  }

  function read(id: string): MeetingRecord | null {
    try {
      return store.load(id);
    } catch (error) {
      deps.warn("meeting.unreadable", { id, message: faultOf(error, 120) });
      return null;
    }
  }

  function act(action: string, payload: Record<string, unknown>): void {
    const text = (key: string) => {
      const value = payload[key];
      return typeof value === "string" ? value : "";
    };
    if (action === "ready") {
      alive()?.page.send("account", deps.hasAccount());
      const meeting = shown && read(shown);
      if (meeting) sendCanvas(meeting);
      alive()?.page.send("obsidian", deps.vaultAddress("") !== null);
      return;
    }
    if (action === "open") {
      if (text("id")) openCanvas(text("id"));
      return;
    }
    const id = text("id") || shown;
    if (!id) return;
    const actions: Record<string, () => unknown> = {
      stop: () => deps.stopRecording(),
      copy: () => desktop.clipboard.writeText(deps.markdownOf(store.load(id))),
      reveal: () => desktop.files.showInFolder(minutesFile(id)),
      obsidian: () => {
        const exportDir = store.folderToShow(id);
        const address = exportDir ? deps.vaultAddress(join(exportDir, "Minutes.md")) : null;
        if (address) return desktop.files.openAddress(address);
      },
      todo: () => store.setTodo(id, Number(payload.i), payload.on === true),
      delete: () => deleteMeeting(id),
      file: () => {
        try {
          store.file(id, text("org"));
        } finally {
          deps.rebuildTray();
        }
      },
      cloud: () => store.setCloud(text("org"), payload.allow === true),
      generate: () => store.generateAnyway(id),
      link: () => store.answerLink(id, text("source").slice(0, 80), text("relation").slice(0, 20)),
      regen: () => store.regen(id, { isAsked: true }),
      resume: () => store.resume(id),
      rename: () => store.rename(id, text("title")),
    };
    if (!Object.hasOwn(actions, action)) return;
    // The outcome reaches the page with the meeting's next change; a failure is told in the log.
    void (async () => actions[action]!())().catch((error: unknown) =>
      deps.warn("meeting.action_failed", { id, action, message: faultOf(error, 120) }),
    );
  }

  function minutesFile(id: string): string {
    const exportDir = store.folderToShow(id);
    return exportDir ? join(exportDir, "Minutes.md") : join(store.dir(id), "meeting.md");
  }

  /** One at a time: a double click must not ask twice. */
  const deleteMeeting = singleFlight(async (id: string): Promise<void> => {
    const words = deletionWords(deps.lang());
    const meeting = read(id);
    if (!meeting) return;
    if (store.cur?.id === id && store.busy()) {
      deps.flash(words.wait, 4000);
      return;
    }
    if (!deps.deleteUnasked && !(await confirmed(meeting))) return;
    try {
      await store.remove(id, (path) => desktop.files.trash(path));
    } catch (error) {
      deps.flash(words.failed(messageOf(error, 90)), 5000);
      return;
    }
    closeFor(id);
    deps.rebuildTray();
  });

  async function confirmed({ title, startedAt }: MeetingRecord): Promise<boolean> {
    const words = deletionWords(deps.lang());
    const parent = alive();
    const { button } = await desktop.dialogs.message({
      kind: "warning",
      message: words.question(title, startedAt ? new Date(startedAt) : undefined),
      detail: words.detail,
      buttons: [words.toTrash, words.cancel],
      defaultButton: 1,
      cancelButton: 1,
      ...(parent ? { parent } : {}),
    });
    return button === 0;
  }

  /** Closes the page when it shows this meeting. */
  function closeFor(id: string): void {
    if (shown !== id) return;
    shown = null;
    alive()?.close();
  }

  return { openCanvas, sendCanvas, deleteMeeting, closeFor, window: alive };
}

export type MeetingWindow = ReturnType<typeof createMeetingWindow>;
