import { existsSync, mkdirSync } from "node:fs";
import { basename, dirname, join, sep } from "node:path";
import { attempt } from "../base/attempt.ts";
import type { Clock, Timer } from "../base/clock.ts";
import { cutText } from "../base/cut-text.ts";
import { faultOf } from "../base/error-message.ts";
import type { LogEvent } from "../base/log.ts";
import type { Desktop, MenuItem, Tray } from "../desktop/index.ts";
import type { EngineStatus, TrayDress } from "../platform/index.ts";
import type { MeetingListRow, MeetingRecord } from "../record/index.ts";
import { capsuleWords } from "../words/capsule.ts";
import type { DesktopWords } from "../words/desktop.ts";
import type { Language } from "../words/language.ts";
import { RECORDING } from "../words/recording.ts";
import { labels, type TrayWords } from "../words/tray.ts";
import { layout, meetingGroups } from "./tray-layout.ts";

export type Organisation = { slug: string; name: string };

export type TrayDeps = {
  desktop: Pick<Desktop, "app" | "tray" | "dialogs" | "files">;
  clock: Clock;
  store: {
    cur: MeetingRecord | null;
    active(): boolean;
    busy(): boolean;
    list(): Readonly<MeetingListRow>[];
    file(id: string, org: string, name?: string): unknown;
    reexportAll(): Promise<void>;
  };
  lang(): Language;
  words(): DesktopWords;
  say(sentence: string): string;
  brand: { display: string; letter: string };
  /** How this system shows the tray's letter and image. */
  dress: TrayDress;
  /** The line over the icon while a meeting records. */
  recordingLine(meeting: MeetingRecord, lang: Language): string;
  /** Windows shows the title as the tooltip, so there is no other. */
  tooltipIsTitle: boolean;
  release: boolean;
  engineStatus(): EngineStatus;
  organisations(): Organisation[];
  /** Whether the person who is signed in may see this meeting. */
  isShown(row: Readonly<MeetingListRow>): boolean;
  /** What the other capabilities have to say in each place of the menu. */
  lines(place: "top" | "writing" | "calls" | "account" | "dev", T: TrayWords): MenuItem[];
  pauseLine(lang: Language): MenuItem;
  openLog(): void;
  settings: { meetingsDir: string };
  saveSettings(): void;
  home: string;
  /** The recorded call was hung up: until its meeting ends, too, another one can be begun. */
  isCallOver(): boolean;
  startMeeting(): void;
  stopMeeting(): void;
  openMeeting(id: string): void;
  /** Writes the diagnostics file; null when it could not. */
  exportDiagnostics(): string | null;
  meetingNote(title: string, body: string): void;
  warn: LogEvent;
};

const REBUILD_MS = 300;
const SIGN = { "": "", paused: "Ⅱ ", recording: "● " };

/** The icon in the menu bar or notification area, where the application lives, and its menu. */
export function createTray(deps: TrayDeps) {
  const { desktop, store, clock, settings } = deps;
  let tray: Tray | null = null;
  let menu: MenuItem[] = [];
  let shown: keyof typeof SIGN = "";
  let pending: Timer | undefined;

  function make(): void {
    tray = desktop.tray.create(deps.dress.icon());
    deps.dress.setTitle(tray, deps.brand.letter);
    tray.on("click", () => {
      if (store.cur && store.busy()) deps.openMeeting(store.cur.id);
      else if (menu.length > 0) tray?.popUpMenu(menu);
    });
    tray.on("right click", () => tray?.popUpMenu(menu));
  }

  const recordingState = () => (!store.active() ? "" : store.cur?.paused ? "paused" : "recording");

  /** Reads everything afresh: the menu keeps nothing that could grow stale. */
  function buildMenu(): void {
    if (!tray) return;
    const T = labels(deps.lang());
    shown = recordingState();
    deps.dress.setTitle(tray, SIGN[shown] + deps.brand.letter);
    showTip();
    menu = layout({
      release: deps.release,
      top: deps.lines("top", T),
      engine: engineLines(),
      current: currentMeeting(T),
      record: [
        ...(store.active() ? [{ label: T.stop, click: deps.stopMeeting }] : []),
        ...(!store.active() || deps.isCallOver() ? [{ label: T.record, click: deps.startMeeting }] : []),
      ],
      writing: deps.lines("writing", T),
      calls: deps.lines("calls", T),
      meetings: { label: T.meetings, submenu: meetingsMenu(T) },
      account: [...deps.lines("account", T), { label: T.diagnostics, click: () => exportDiagnostics() }],
      dev: [...deps.lines("dev", T), { label: "Open the log", click: deps.openLog }],
      quit: { label: T.quit(deps.brand.display), role: "quit" },
      T,
    });
    tray.setMenu(menu);
  }

  /** While the meeting records, its clock runs in the tooltip. */
  function showTip(): void {
    if (!tray) return;
    if (store.active() && store.cur) tray.setTooltip(deps.recordingLine(store.cur, deps.lang()));
    else if (!deps.tooltipIsTitle) tray.setTooltip(deps.brand.display);
  }

  /**
   * Copying an account's meetings saves a thousand of them one by one: one rebuild serves many changes. But who
   * presses Record or Pause sees at once that it took hold.
   */
  function menuSoon(): void {
    if (recordingState() !== shown) buildMenu();
    else
      pending ??= clock.setTimeout(() => {
        pending = undefined;
        buildMenu();
      }, REBUILD_MS);
  }

  function engineLines(): MenuItem[] {
    const { state, text } = deps.engineStatus();
    if (state === "ready" || state === "idle") return [];
    return [
      { label: text ? deps.say(text) : RECORDING.packagePreparing[deps.lang()], enabled: false },
      { type: "separator" },
    ];
  }

  function currentMeeting(T: TrayWords): MenuItem[] {
    const meeting = store.cur;
    if (!meeting || !store.busy()) return [];
    const open = () => deps.openMeeting(meeting.id);
    const { paused } = capsuleWords(deps.lang());
    const state = meeting.status !== "recording" ? T.processing : meeting.paused ? paused : T.recording;
    return [
      ...(store.active() ? [deps.pauseLine(deps.lang())] : []),
      { label: `${state}: ${cutText(meeting.title, 50)}`, click: open },
      { label: T.openCurrent, click: open },
      { type: "separator" },
    ];
  }

  function meetingsMenu(T: TrayWords): MenuItem[] {
    // A recording can still be stopped when the meetings' folder can't be read.
    const list = attempt(() => store.list().filter(deps.isShown)) ?? [];
    const groups = meetingGroups({
      list,
      orgs: deps.organisations(),
      T,
      onOpen: deps.openMeeting,
      onFile: (id, slug, name) => {
        try {
          store.file(id, slug, name);
        } catch (error) {
          deps.warn("meeting.file_failed", { id, message: faultOf(error, 120) });
        }
        buildMenu();
      },
    });
    const { meetingsDir } = settings;
    return [
      ...groups,
      ...(list.length === 0 ? [{ label: T.noMeetings, enabled: false }] : []),
      { type: "separator" },
      {
        label: T.openFolder,
        click: () => {
          attempt(() => mkdirSync(meetingsDir, { recursive: true }));
          void desktop.files.openPath(meetingsDir);
        },
      },
      { label: T.savedTo(underHome(meetingsDir, deps.home)), enabled: false },
      { label: T.chooseFolder, click: () => void chooseMeetingsDir() },
    ];
  }

  async function chooseMeetingsDir(): Promise<void> {
    const words = deps.words();
    desktop.app.bringToFront();
    const chosen = await desktop.dialogs.chooseFolder({
      title: words.chooseTitle,
      button: words.chooseButton,
      from: dirname(settings.meetingsDir),
    });
    if (!chosen) return;
    settings.meetingsDir = basename(chosen) === "Meetings" ? chosen : join(chosen, "Meetings");
    deps.saveSettings();
    try {
      await store.reexportAll();
    } catch (error) {
      deps.warn("meetings.reexport_failed", { message: faultOf(error, 120) });
    }
  }

  function exportDiagnostics(): void {
    try {
      const file = deps.exportDiagnostics();
      if (!file || !existsSync(file)) return;
      desktop.files.showInFolder(file);
      const words = deps.words();
      deps.meetingNote(words.diagSavedTitle, words.diagSavedBody);
    } catch (error) {
      deps.warn("diag.export_failed", { message: faultOf(error, 80) });
    }
  }

  return { make, buildMenu, menuSoon, showTip, stop: () => clock.clearTimeout(pending) };
}

export type ShellTray = ReturnType<typeof createTray>;

/** A folder as people write it: the home folder is a tilde. */
function underHome(folder: string, home: string): string {
  return folder === home || folder.startsWith(home + sep) ? `~${folder.slice(home.length)}` : folder;
}
