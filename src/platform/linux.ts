/*
 * Builds the platform object for Linux from the facts it is given. Folders, programs and paths are
 * worked out when a method is called, so a changed environment counts at the next call. Abilities
 * without a counterpart here answer with an empty name, null or nothing.
 */
import { delimiter, posix } from "node:path";
import { appFile } from "./app-files.ts";
import { ENGINE_VARIABLES, enginePaths, ffmpegPath, settleEnvironment } from "./engine-paths.ts";
import { spawnWatched } from "./guarded-child.ts";
import { homeFolders } from "./home-folders.ts";
import { menuBarTray } from "./menu-bar-tray.ts";
import type { Platform } from "./platform.ts";
import type { SystemFacts } from "./system-facts.ts";

/** Developers' machines: programs from the environment or the PATH, no companions, no front application. */
export function linuxPlatform(facts: SystemFacts): Platform {
  const { join } = posix;
  const { home, dataDir, engineDir } = homeFolders(facts);
  // The first folder with the program wins, and null means none has it. Empty entries are dropped,
  // because joining one would give a bare relative name: "/a::/b" is searched as /a, then /b.
  const onPath = (program: string) =>
    (facts.env("PATH") ?? "")
      .split(delimiter)
      .filter((folder) => folder !== "")
      .map((folder) => join(folder, program))
      .find(facts.exists) ?? null;

  const platform: Platform = {
    id: "linux",
    // The object refers to itself here, which works because `init` runs only after the constant is
    // set.
    init: () => settleEnvironment(platform, facts.process.env),
    home,
    dataDir,
    engineDir,
    meetingsDirDefault: () => join(home(), "Documents/Meetings"),
    chromeLocalState: () => join(home(), ".config/google-chrome/Local State"),
    logDir: (appName) => join(home(), ".local/state", appName),
    callRulesFile: () => appFile("callRules", facts.unpacked),
    frontApp: async () => "",
    cue() {},
    spawnShiftHelper: () => null,
    spawnCallHelper: () => null,
    guardedSpawn: (command, args) => spawnWatched(facts.process.pid, command, args),
    // An environment variable comes first for each file. Only the program is also sought on the
    // PATH; the models give null.
    whisper: () =>
      enginePaths(
        facts,
        engineDir(),
        (field) => facts.env(ENGINE_VARIABLES[field]) ?? (field === "bin" ? onPath("whisper-server") : null),
      ),
    ffmpeg: () => ffmpegPath(facts, [onPath("ffmpeg")]),
    tray: menuBarTray(facts.appFolder),
    packaged: facts.packaged,
    release: facts.release,
  };
  return platform;
}
