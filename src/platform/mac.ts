/*
 * Builds the platform object for macOS, joining system commands, companion programs and file
 * locations behind the same interface as on Linux. Paths are looked up at each call, with the
 * owner's own setup ahead of the bundled files. Failures of the front application query and of the
 * sounds stay inside.
 */
import { execFile, spawn } from "node:child_process";
import { posix } from "node:path";
import { promisify } from "node:util";
import { appFile } from "./app-files.ts";
import { ENGINE_VARIABLES, enginePaths, ffmpegPath, settleEnvironment } from "./engine-paths.ts";
import { spawnWatched } from "./guarded-child.ts";
import { homeFolders } from "./home-folders.ts";
import { menuBarTray } from "./menu-bar-tray.ts";
import type { EnginePaths, Platform } from "./platform.ts";
import type { SystemFacts } from "./system-facts.ts";

const HOMEBREW = "/opt/homebrew/bin";
const CUES: Record<string, string> = { start: "Tink", done: "Glass" };
/**
 * The inner command finds the front application and the outer one asks for its name; the
 * substitution is why a shell runs it.
 */
const FRONT_APP = '/usr/bin/lsappinfo info -only name "$(/usr/bin/lsappinfo front)"';

export function macPlatform(facts: SystemFacts): Platform {
  const { join } = posix;
  const { home, dataDir, engineDir } = homeFolders(facts);
  const companion = (name: string) => join(facts.unpacked, "helper", name);
  const models = () => join(home(), ".tarvenkit/models");
  /** Where the owner's own setup keeps the engine's files. */
  const owners = (): EnginePaths => ({
    bin: join(HOMEBREW, "whisper-server"),
    model: join(models(), "ggml-large-v3-turbo.bin"),
    vad: join(models(), "ggml-silero-v5.1.2.bin"),
  });

  const platform: Platform = {
    id: "darwin",
    init: () => settleEnvironment(platform, facts.process.env),
    home,
    dataDir,
    engineDir,
    meetingsDirDefault: () => join(home(), "Desktop/Meetings"),
    chromeLocalState: () => join(home(), "Library/Application Support/Google/Chrome/Local State"),
    logDir: (appName) => join(home(), "Library/Logs", appName),
    callRulesFile: () => appFile("callRules", facts.unpacked),
    // An error or more than 1.5 s gives an empty name instead of a rejection, so callers need no
    // catch.
    frontApp: () =>
      promisify(execFile)("/bin/sh", ["-c", FRONT_APP], { timeout: 1500 }).then(
        ({ stdout }) => frontAppName(stdout),
        () => "",
      ),
    cue(kind) {
      // A kind that is not in the table gets the "Basso" sound.
      const sound = `/System/Library/Sounds/${CUES[kind] ?? "Basso"}.aiff`;
      execFile("/usr/bin/afplay", ["-v", "0.4", sound], () => {});
    },
    spawnShiftHelper: () => spawn(companion("shiftkey"), [], { stdio: ["pipe", "pipe", "inherit"] }),
    spawnCallHelper: (rulesFile) =>
      spawn(companion("calldetect"), [rulesFile], { stdio: ["pipe", "pipe", "ignore"] }),
    guardedSpawn: (command, args) => spawnWatched(facts.process.pid, command, args),
    // A path from the environment is taken without checking that it exists. After it comes the
    // first existing file, the owner's before the bundled one, or undefined if neither is there.
    whisper: () =>
      enginePaths(
        facts,
        engineDir(),
        (field, bundled) =>
          facts.env(ENGINE_VARIABLES[field]) ??
          [owners()[field], bundled].find((file) => file && facts.exists(file)),
      ),
    ffmpeg: () => ffmpegPath(facts, [join(HOMEBREW, "ffmpeg"), facts.downloaded("ffmpeg", engineDir())]),
    tray: menuBarTray(facts.appFolder),
    packaged: facts.packaged,
    release: facts.release,
  };
  return platform;
}

/** Reads the name out of `"LSDisplayName"="Safari"`. */
export function frontAppName(output: string): string {
  // The match is greedy, so it runs to the last quotation mark of the line: `="a="b" c"` gives
  // `a="b" c`. The dot stops at a line break, which keeps later lines out.
  return /="(.*)"/.exec(output)?.[1] ?? "";
}
