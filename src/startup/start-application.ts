import { release as osRelease } from "node:os";
import { isAbsolute, join } from "node:path";
import {
  createAppLog,
  createCompanionGuard,
  createRunState,
  language,
  logFile,
  openSettings,
  readBrand,
  readPackageMetadata,
  rendererReport,
  settingsFolder,
} from "../app/index.ts";
import { attempt } from "../base/attempt.ts";
import { type Clock, systemClock } from "../base/clock.ts";
import { messageOf } from "../base/error-message.ts";
import { freeBytes } from "../base/free-bytes.ts";
import { chooseNotesStore, loadContexts } from "../context/index.ts";
import type { Desktop } from "../desktop/index.ts";
import { createDiag } from "../diagnostics/index.ts";
import { band, createRecovery } from "../meetings/index.ts";
import { createLayoutSwitch, createPi, exportBase, toMarkdown } from "../minutes/index.ts";
import {
  appFile,
  appFolder,
  createEngine,
  type Platform,
  platform as thisPlatform,
} from "../platform/index.ts";
import { audioPieces, trayLine } from "../record/index.ts";
import { menuItem } from "../recorder/index.ts";
import {
  createEngineLine,
  createFinishedNotice,
  createMeetingWindow,
  createNoticePill,
  createNotifications,
  createPermissions,
  createTray,
  noLocalModel,
  pageFilesIn,
} from "../shell/index.ts";
import { copy, say } from "../words/desktop.ts";
import { BROKEN_TEXT, WAIT_TEXT } from "../words/speech-engine.ts";
import { whenOpened } from "./opened.ts";
import { onReady } from "./ready.ts";
import { makeRecording } from "./recording.ts";
import type { Run } from "./run.ts";
import { makeSpeech } from "./speech.ts";
import { makeStore } from "./store.ts";

export type ApplicationOptions = {
  desktop: Desktop;
  /** The folder of the built pages. */
  pages: string;
  /** The language model of the owner's computer: a program and its first arguments. */
  languageModel?: readonly [command: string, ...args: string[]];
  platform?: Platform;
  env?: NodeJS.ProcessEnv;
  clock?: Clock;
};

/**
 * Makes every long-lived part in order, hands each what it needs, and opens nothing: that comes when the desktop is
 * ready. Answers null in a second instance, which leaves everything to the first.
 */
export function startApplication(options: ApplicationOptions) {
  const { desktop, platform = thisPlatform, env = process.env, clock = systemClock } = options;
  // First of all: a release takes every developer's switch out of the environment.
  platform.init();
  const release = platform.release();
  const brand = readBrand(appFile("brand"));
  const metadata = readPackageMetadata(appFile("packageMetadata"));
  const version = metadata.version ?? "0";

  const facts = desktop.app.facts();
  const folder = settingsFolder({ ...facts, env, release });
  desktop.app.setSettingsFolder(folder);
  desktop.app.setName(brand.name);
  attempt(() => desktop.app.setWindowsId(brand.releaseBundleId));

  const log = createAppLog({ file: logFile(platform.dataDir(), env), clock });
  const { cfg, saveCfg } = openSettings({
    folder,
    meetingsDir: platform.meetingsDirDefault(),
    logError: log.error,
    rebuildMenu: () => tray?.buildMenu(),
    clock,
  });
  const lang = () => language.fromApp(desktop.app, cfg);
  const words = () => copy(lang());

  if (!desktop.app.lockSingleInstance()) {
    desktop.app.quit();
    return null;
  }
  desktop.app.setDockVisible(false);
  const stopHearingFaults = logFaults(log.error);
  log.log("app.start", { pid: process.pid, node: process.versions.node });

  const dataDir = attempt(() => platform.dataDir()) ?? "";
  const inDataDir = (name: string) => (isAbsolute(dataDir) ? join(dataDir, name) : undefined);
  const marker = createRunState({ file: inDataDir("run-state.json"), version, build: () => "", clock });
  const lastRun = attempt(marker.launch) ?? null;
  const guard = createCompanionGuard({ log, clock });

  const permissions = createPermissions({
    desktop,
    platformId: platform.id,
    getWindow: () => null,
    log: log.log,
    lang,
    clock,
  });
  const diag = createDiag({
    log,
    clock,
    version,
    build: () => "",
    release,
    platformId: platform.id,
    arch: process.arch,
    osVersion: osRelease(),
    execPath: facts.executable,
    perms: () => ({ microphone: permissions.status("microphone"), screen: permissions.status("screen") }),
    queueFile: inDataDir("diagnostics-queue.json"),
    disk: () => band(freeBytes(store.options.root)),
    holdAnalyticsAtStart: true,
  });
  const run: Run = {
    desktop,
    platform,
    env,
    clock,
    brand,
    metadata,
    cfg,
    saveCfg,
    log,
    diag,
    lang,
    words,
    say: (sentence) => say(sentence, lang()),
    guard,
    marker,
  };

  const notes = chooseNotesStore({
    env,
    home: platform.home(),
    repoDir: appFolder(),
    argv: facts.arguments,
    dataDir: () => platform.dataDir(),
    complain: (line) => console.error(line),
  });
  const speech = makeSpeech({ platform, env, clock, log });
  const program = options.languageModel ?? [join(appFolder(), "pi", "pi")];
  const summarizer = release
    ? noLocalModel
    : createPi({ program, environment: () => ({ env, cloud: false }), clock });
  const store = makeStore({ platform, env, clock, notes, speech, summarizer });

  const engineLine = createEngineLine(() => tray.buildMenu());
  const engine = createEngine({ platform, log: log.log, onChange: engineLine, clock });
  store.setEngineWait(() => !engine.ready());

  const pages = pageFilesIn(options.pages);
  const pill = createNoticePill({ desktop, clock, pages });
  const notifications = createNotifications({
    desktop,
    flash: pill.flash,
    openMeeting: (id) => meetingWindow.openCanvas(id),
    rebuildTray: () => tray.buildMenu(),
    warn: log.warn,
    appWindow: () => null,
    openApp: () => false,
    isBusy: () => store.busy(),
    shareWords: () => ({ title: "", body: "" }),
    answerSilence: {
      keep: (origin) => void recording.silence.keep(origin),
      end: () => void recording.silence.end(),
    },
    retryMicrophone: () => recording.retryMicrophone(),
  });
  const meetingWindow = createMeetingWindow({
    desktop,
    pages,
    store,
    openLive: () => false,
    markdownOf: (meeting) => toMarkdown(meeting, { transcript: true }),
    vaultAddress: () => null,
    stopRecording: () => void recording.stopMeetingManual(),
    lang,
    flash: pill.flash,
    rebuildTray: () => tray.buildMenu(),
    warn: log.warn,
    deleteUnasked: Boolean(env.KELOAPP_DELETE_YES),
  });
  const recording = makeRecording(run, {
    store,
    engine,
    pages,
    contexts: () => loadContexts(join(notes.DIR, "contexts.json")),
    flash: pill.flash,
    notifications,
    openMeeting: meetingWindow.openCanvas,
    closeMeetingPage: meetingWindow.closeFor,
    rebuildTray: () => tray.buildMenu(),
  });
  const recovery = createRecovery({
    meetings: store,
    now: clock.now,
    log: log.log,
    continueRecording: recording.control.continueMeeting,
    onChange: () => tray.buildMenu(),
  });
  const tray = createTray({
    desktop,
    clock,
    store,
    lang,
    words,
    say: run.say,
    brand: { display: brand.display, letter: brand.tray },
    dress: platform.tray,
    recordingLine: trayLine,
    tooltipIsTitle: platform.id === "win32",
    release,
    engineStatus: engine.status,
    organisations: () => (release ? [] : OWNER_ORGS),
    parts: {
      pause: (of) => menuItem(recording.pauser, of),
      dev: () => [{ label: "Open the log", click: () => void desktop.files.openPath(log.FILE) }],
    },
    settings: cfg,
    saveSettings: saveCfg,
    home: platform.home(),
    startMeeting: () => void recording.startMeeting("tray"),
    stopMeeting: () => void recording.stopMeetingManual(),
    openMeeting: meetingWindow.openCanvas,
    exportDiagnostics: () => diag.exportFile(join(platform.dataDir(), "diagnostics")),
    meetingNote: notifications.meetingNote,
    warn: log.warn,
  });

  const flat = createLayoutSwitch();
  flat.setFlat(cfg.flatMeetings !== false);
  if (release) flat.lockFlat();
  store.isFlat = flat.isFlat;
  store.exportRoot = () => exportBase(cfg, env);
  store.cloudAnswers = { ...cfg.cloudSummary };

  const tellFinished = createFinishedNotice({
    words,
    lang,
    say: run.say,
    meetingNote: notifications.meetingNote,
  });
  store.on("update", (meeting) => {
    meetingWindow.sendCanvas(meeting);
    tray.menuSoon();
    marker.setRecording(store.active());
  });
  store.on("tick", (meeting) => {
    meetingWindow.sendCanvas(meeting);
    tray.showTip();
  });
  store.on("waiting", (meeting) => {
    tray.buildMenu();
    const title = meeting.error === BROKEN_TEXT ? words().savedBroken : words().savedWaiting;
    const why = run.say(meeting.error || WAIT_TEXT);
    notifications.meetingNote(title, `${meeting.title}. ${why}`, meeting.id);
  });
  store.on("engine-problem", engine.report);
  store.on("engine-ok", engine.clear);
  store.on("diag", diag.emit);
  store.on("cloud-answer", (org, allow) => {
    cfg.cloudSummary = { ...cfg.cloudSummary, [org]: allow };
    saveCfg();
  });
  store.on("done", (meeting) => {
    diag.finished(meeting);
    meetingWindow.sendCanvas(meeting);
    tray.menuSoon();
    tellFinished(meeting);
    if (recording.control.pendingOpen.delete(meeting.id)) meetingWindow.openCanvas(meeting.id);
  });
  store.on("discarded", (id) => {
    notifications.meetingNote(words().discardedTitle, words().discardedBody);
    recording.control.pendingOpen.delete(id);
    meetingWindow.closeFor(id);
    tray.buildMenu();
  });
  attempt(() => store.ensureDocs());

  desktop.app.on("page made", (page) => {
    const isLocal = (address: string) => /^(file|data):/i.test(address);
    attempt(() => page.guard(isLocal));
  });
  const reportGone = (kind: string, gone: { reason: string; exitCode: number }) => {
    const report = marker.active() && rendererReport(kind, gone);
    if (report) diag.emit("app.crash_report", report, "error");
  };
  desktop.app.on("page process gone", (_page, gone) => reportGone("renderer", gone));
  desktop.app.on("child process gone", (gone) => reportGone(gone.type, gone));
  desktop.app.on("session end", () => void marker.clean("session_end"));

  const opened = whenOpened({ run, store, pill, meetingWindow });
  let stopTimers = () => {};
  desktop.app.on("ready", () => {
    stopTimers = onReady({
      run,
      lastRun,
      store,
      engine,
      speech,
      permissions,
      pill,
      tray,
      notifications,
      opened,
      finishInterrupted: () => recording.finishInterrupted(recovery, false),
    });
  });
  desktop.app.on("about to quit", () => {
    attempt(() => {
      const { cur } = store;
      if (cur && store.busy())
        diag.emit(
          "meeting.stop_requested",
          {
            id: cur.id,
            reason: "app_quit",
            status: cur.status,
            elapsed: Math.round(cur.elapsed),
            segments: audioPieces(cur).length,
          },
          "warn",
        );
      diag.stopUploader();
    });
    attempt(() => marker.clean("quit"));
    stopTimers();
    recording.stop();
    tray.stop();
    engine.stop();
    store.stopLive();
    stopHearingFaults();
  });
  return { store, cfg, saveCfg, log };
}

/** The owner's own organisations; a release takes the account's. */
const OWNER_ORGS = [
  { slug: "orrin", name: "Orrin" },
  { slug: "quorvan", name: "Quorvan" },
  { slug: "personal", name: "Personal" },
];

/** What nobody caught is at least written down. */
function logFaults(logError: (event: string, fields: Record<string, unknown>) => void): () => void {
  const fieldsOf = (fault: unknown) => ({
    message: messageOf(fault, 300),
    stack: fault instanceof Error ? (fault.stack ?? "").slice(0, 600) : "",
  });
  const rejected = (reason: unknown) => logError("proc.unhandled_rejection", fieldsOf(reason));
  const thrown = (error: unknown) => logError("proc.uncaught", fieldsOf(error));
  process.on("unhandledRejection", rejected);
  process.on("uncaughtException", thrown);
  return () => {
    process.off("unhandledRejection", rejected);
    process.off("uncaughtException", thrown);
  };
}
