/*
 * Joins the parts of the rewriting feature and hands the application one object to start, stop,
 * show in the tray and sync. The companion is given `run` and `note` as hooks; `run` waits briefly
 * for the style's upload, then asks the server or a chosen engine. The clipboard rewrite takes the
 * same server and the same brief wait, but no engine. The settings file, `cfg` and `record` are
 * shared state that is read through functions at the time of use, so a change counts without
 * building anything again.
 */
import type { ServerRecord } from "../account/index.ts";
import type { CompanionGuard } from "../app/index.ts";
import { attempt } from "../base/attempt.ts";
import type { Clock } from "../base/clock.ts";
import type { AppLog, LogEvent } from "../base/log.ts";
import { within } from "../base/within.ts";
import type { Api } from "../client/index.ts";
import type { Desktop } from "../desktop/index.ts";
import { type EmitDiag, writingEvent } from "../diagnostics/index.ts";
import { createPi } from "../minutes/index.ts";
import type { PiEnv, Platform } from "../platform/index.ts";
import type { NoticePill } from "../shell/index.ts";
import { copy } from "../words/desktop.ts";
import type { Language } from "../words/language.ts";
import type { TrayWords } from "../words/tray.ts";
import { TONE_MAX } from "../words/writing.ts";
import { createClipboardRewrite } from "./clipboard.ts";
import { COMPANION, createCompanion } from "./companion.ts";
import type { EngineHosts } from "./engines.ts";
import { writingMenu } from "./menu.ts";
import { createModelCall } from "./model-call.ts";
import { createServerRewrite } from "./server-rewrite.ts";
import { type EngineName, loadSettings, saveSettings } from "./settings.ts";
import { createShowWriting } from "./show-writing.ts";
import { createStyleSync } from "./style-sync.ts";
import { report } from "./usage.ts";
import {
  makeInstruction,
  makeMissing,
  resetInstruction,
  STYLE_TEMPLATE,
  writingFilesIn,
} from "./writing-files.ts";

type Switches = {
  /**
   * On unless it is exactly false, so a missing value counts as on.
   */
  toneFix?: boolean;
  toneEngine?: string;
  /**
   * The menu looks at it only on win32, and there a missing value counts as off.
   */
  win?: { shiftHelper?: boolean };
};

export type RewriteDeps = {
  desktop: Pick<Desktop, "app" | "clipboard" | "dialogs" | "files">;
  platform: Pick<Platform, "id" | "dataDir" | "packaged" | "release" | "spawnShiftHelper" | "cue">;
  env: NodeJS.ProcessEnv;
  clock: Clock;
  brand: { name: string; display: string };
  /**
   * The menu's switch changes this object in place and then calls `saveCfg`, so the caller must
   * save this same object and not an earlier copy.
   */
  cfg: Switches;
  saveCfg(): void;
  log: AppLog;
  report: EmitDiag;
  guard: CompanionGuard;
  pill: Pick<NoticePill, "setView" | "showOverlay" | "hideOverlay">;
  lang(): Language;
  say(sentence: string): string;
  /** Null without the maker's server or without a session. */
  api(): Api | null;
  hasServer(): boolean;
  record: ServerRecord;
  openSettings(): void;
  rebuildTray(): void;
  /** The language model of this computer, with the environment that holds the person's key. */
  model: { program: readonly [command: string, ...args: string[]]; environment(): PiEnv };
  hosts: EngineHosts;
};

/** Two taps of Right Shift rewrite the text being typed, in any application. */
export function createRewrite(deps: RewriteDeps) {
  const { desktop, platform, env, clock, cfg, log, guard, record, api, model, hosts } = deps;
  // Read once, unlike the settings: whether this is a release stays the same for the life of the
  // object.
  const release = platform.release();
  const files = writingFilesIn(platform.dataDir());
  const settings = () => loadSettings(files.settings, cfg.toneEngine);
  const words = () => copy(deps.lang());
  const { show, fail } = createShowWriting({ ...deps, platformId: platform.id });
  // Puts the events of the server's side under one prefix: "writing-sync-failed" is logged as
  // "server.writing-sync-failed".
  const logged: LogEvent = (event, fields) => log.log(`server.${event}`, fields);

  // `api` is passed as a function and not as its result, because a session can begin or end while
  // this object lives.
  const server = createServerRewrite({
    api,
    packaged: platform.packaged(),
    record,
    words,
  });
  const { syncWriting, adoptStyle } = createStyleSync({ api, files, record, log: logged });
  /** A rewrite waits two seconds at most until the person's new style is uploaded. */
  const syncBriefly = () =>
    within(clock, syncWriting(), 2000, "the upload of the style").catch(() => undefined);
  const { run, note } = createModelCall({
    files,
    settings,
    server,
    syncWriting: syncBriefly,
    release,
    // Cut here as well as in `keepTone`, so that the limit holds whatever the record contains.
    tone: () => (record.get().tone ?? "").slice(0, TONE_MAX),
    environment: model.environment,
    local: createPi({ program: model.program, environment: () => keyless(model.environment()), clock }),
    hosts,
    env,
    clock,
  });

  const makeFiles = () => {
    makeMissing(files.style, STYLE_TEMPLATE);
    makeInstruction(files.instruction);
    // `isUnreadable` tells how the loading went and is no setting of the person's, so it is taken
    // out before the rest is written as JSON.
    const { isUnreadable: _, ...usual } = settings();
    makeMissing(files.settings, `${JSON.stringify(usual, null, 2)}\n`);
  };

  const companion = createCompanion({
    spawn: () => {
      // The files come before the helper, so that they are there by the time of the first rewrite.
      makeFiles();
      return platform.spawnShiftHelper(cfg);
    },
    guard,
    clock,
    warn: log.warn,
    onChange: deps.rebuildTray,
    hooks: {
      run,
      note,
      show,
      fail,
      copy: desktop.clipboard.writeText,
      cue: platform.cue,
      enabled: () => cfg.toneFix !== false,
      // Each event goes to the log first. Only "tonefix.run" goes on to the diagnostics, and only
      // when `writingEvent` makes something of its fields.
      log(event, fields) {
        log.log(event, fields);
        const diag = event === "tonefix.run" && attempt(() => writingEvent(fields));
        if (diag) attempt(() => deps.report(diag.ev, diag.fields, diag.level));
      },
    },
  });

  function chooseEngine(engine: EngineName): void {
    // The other settings are spread in first, so that choosing an engine doesn't lose the marks
    // for notices already shown. The tray is built again last, when the new choice can be read
    // from the file.
    saveSettings(files.settings, { ...settings(), engine });
    log.log("tonefix.engine", { engine });
    deps.rebuildTray();
  }

  function onResetInstruction(): void {
    try {
      // The result tells whether an old instruction was set aside, and only then does the message
      // name the file that holds it. An error ends in a short failure message and goes no further.
      const isKept = resetInstruction(files.instruction);
      const kept = isKept ? ". Your old one is kept as writing-instruction.md.before-reset" : "";
      show("done", `Instruction reset${kept}`, 5000);
    } catch {
      fail("notReset", 2500);
    }
  }

  return {
    // Any text in either variable keeps the companion from starting, "0" included, since a
    // variable of the environment is a string.
    start: () => (env.KELOAPP_NOHELPER || env.KELOAPP_NOSHIFT ? undefined : companion.start()),
    stop: companion.stop,
    menu: (T: TrayWords) =>
      writingMenu(
        {
          ...{ desktop, files, makeFiles, release, platformId: platform.id, settings, chooseEngine },
          hasShift: () => platform.id !== "win32" || cfg.win?.shiftHelper === true,
          isEnabled: () => cfg.toneFix !== false,
          // Nothing is stopped or started here: the companion gets the new value through its
          // `enabled` hook.
          setEnabled(on) {
            cfg.toneFix = on;
            deps.saveCfg();
          },
          isUnavailable: () => guard.unavailable(COMPANION) !== undefined,
          hasServer: deps.hasServer,
          openSettings: deps.openSettings,
          isServerEngine: server.takes,
          resetInstruction: onResetInstruction,
          usage: () => report(platform.dataDir(), clock.now()),
        },
        T,
      ),
    /** For Windows without the companion: rewrites the text that was copied. */
    rewriteClipboard: createClipboardRewrite({
      ...{ server, syncWriting: syncBriefly, words, show, fail, clock },
      clipboard: desktop.clipboard,
      log: logged,
    }),
    syncWriting,
    adoptStyle,
    /** Keeps the tone that the account has set; empty after a sign-out. */
    keepTone: (tone: string) => {
      const kept = tone.slice(0, TONE_MAX);
      // The tone is compared after the cut. One that differs only beyond the limit is not written
      // again, and neither is an empty one where none is kept.
      if (kept !== (record.get().tone ?? "")) record.set("tone", kept);
    },
  };
}

export type Rewrite = ReturnType<typeof createRewrite>;

/** Without the person's key the model's program can't ask a larger model elsewhere: the menu promises that. */
function keyless({ env: { DEEPSEEK_API_KEY: _, ...env } }: PiEnv): PiEnv {
  // The key is left out of a copy, so the environment that was passed in keeps it for the other
  // engines. PI_OFFLINE stands last and wins over a value that was already set.
  return { env: { ...env, PI_OFFLINE: "1" }, cloud: false };
}
