import { join } from "node:path";
import { language } from "../app/index.ts";
import type { LogEvent } from "../base/log.ts";
import { isMailDraft, LINKS } from "../client/index.ts";
import { END_UNDO_MS } from "../recorder/index.ts";
import type { Rewrite } from "../rewrite/index.ts";
import { createExporter, type WindowDeps } from "../window/index.ts";
import type { AnalyticsPart } from "./analytics.ts";
import type { Parts } from "./capabilities.ts";
import type { RemindersPart } from "./reminders.ts";
import type { Run } from "./run.ts";
import type { UpdatesPart } from "./updates.ts";

type Asked = Omit<WindowDeps, "client" | "send" | "isShown" | "isTyping">;

/** The capabilities that the window leads to. */
export type Neighbours = {
  restart: WindowDeps["restart"];
  reminders: RemindersPart;
  rewrite: Rewrite;
  updates: UpdatesPart;
  analytics: AnalyticsPart;
};

/** What the app window asks of the rest of the application. */
export function windowDeps(
  run: Run,
  parts: Parts,
  { restart, reminders, rewrite, updates, analytics }: Neighbours,
): Asked {
  const { desktop, platform, clock, cfg, saveCfg, log, diag, account } = run;
  const { store, recovery, engine, pill, notifications, pages } = parts;
  const { files, clipboard, app } = desktop;
  const logged: LogEvent = (event, fields) => log.log(`server.client.${event}`, fields);
  const { exportMinutes } = createExporter({
    windows: desktop.windows,
    saveFile: desktop.dialogs.saveFile,
    folders: app.facts(),
    styleSheet: pages.app.styleSheet,
    appWindow: () => account.window(),
    now: clock.now,
    log: logged,
  });
  return {
    store,
    clock,
    log: logged,
    exportMinutes,
    report: diag.emit,
    lang: run.lang,
    platformId: platform.id,
    folder: app.facts().settingsFolder,
    account,
    recording: recordingOf(run, parts),
    recovery,
    permissions: run.permissions,
    restart,
    reminders,
    engine,
    language: {
      view: () => language.view(app, cfg),
      set(choice) {
        const hasChanged = language.applyChoice(cfg, choice);
        if (!hasChanged) return false;
        saveCfg();
        log.log("ui-lang", { choice: language.choiceOf(cfg), lang: run.lang() });
        return true;
      },
    },
    recordingNotice: {
      wasRead: (id) => Boolean(cfg.server.recordingNotice?.[id]),
      read(id, at) {
        cfg.server = { ...cfg.server, recordingNotice: { ...cfg.server.recordingNotice, [id]: at } };
        saveCfg();
      },
    },
    firstRun: run.firstRun,
    copyText: clipboard.writeText,
    keepTone: rewrite.keepTone,
    async openAddress(address) {
      const isOwn = Object.values<string>(LINKS).includes(address) || isMailDraft(address);
      if (isOwn) await files.openAddress(address);
    },
    async openTranscript(id) {
      const exportDir = store.folderToShow(id);
      return exportDir && files.openPath(join(exportDir, "Transcript.md"));
    },
    trash: files.trash,
    sharedNote: notifications.sharedNote,
    onAccountChange: account.pullSoon,
    flushDiagnostics: diag.flush,
    ...(analytics.enabled && { analytics }),
    ...(updates.updater && { update: updates.updater }),
    // Only a copy that runs from its sources can do without the server.
    ...(!app.facts().packaged && {
      turnOffServer() {
        cfg.server = { ...cfg.server, enabled: false };
        saveCfg();
        pill.flash(run.words().restartServerOff, 4000);
      },
    }),
  };
}

function recordingOf({ env, platform }: Run, { recording }: Parts): WindowDeps["recording"] {
  const { control, pauser, silence } = recording;
  const undoMs = Number(env.QUORVEL_END_UNDO_MS || Number.NaN);
  const { simulate, ...answers } = silence;
  return {
    start: () => recording.startMeeting("app_window"),
    stop: (press) => control.stopMeeting("manual", press),
    hold: recording.holdEndAudio,
    release: recording.releaseEndAudio,
    discard: control.discardCurrentMeeting,
    undoMs: undoMs >= 0 && Number.isFinite(undoMs) ? undoMs : END_UNDO_MS,
    pauser,
    silence: platform.release() ? answers : silence,
    microphone: { view: recording.microphoneView, retryNow: recording.retryMicrophone },
  };
}
