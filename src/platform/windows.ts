import { spawn } from "node:child_process";
import { tmpdir } from "node:os";
import { join, win32 } from "node:path";
import { appFile } from "./app-files.ts";
import { enginePaths, ffmpegPath, settleEnvironment } from "./engine-paths.ts";
import type { Platform } from "./platform.ts";
import { SCRUB } from "./release.ts";
import type { SystemFacts } from "./system-facts.ts";
import { createVerifiedScripts } from "./verified-script.ts";

/** Windows finds a variable whatever the case of its name, so a switch in any case would still be obeyed. */
const SCRUB_ANY_CASE = new RegExp(SCRUB, "i");

export function windowsPlatform(facts: SystemFacts): Platform {
  const { env } = facts.process;
  const scripts = createVerifiedScripts({ digestsFile: facts.digestsFile, env });
  const script = (name: string) => join(appFile("windowsCompanions", facts.unpacked), name);
  const home = () => facts.env("USERPROFILE") ?? facts.systemHome();
  const localData = () => facts.env("LOCALAPPDATA") ?? win32.join(home(), "AppData", "Local");
  const engineDir = () => win32.join(localData(), "Quorvel", "engine");

  const platform: Platform = {
    id: "win32",
    init() {
      env.HOME ??= facts.systemHome();
      settleEnvironment(platform, env, SCRUB_ANY_CASE);
    },
    home,
    dataDir: () => win32.join(home(), ".quorvel"),
    engineDir,
    meetingsDirDefault: () => win32.join(home(), "Documents", "Meetings"),
    chromeLocalState: () => win32.join(localData(), "Google", "Chrome", "User Data", "Local State"),
    logDir: (appName) => win32.join(localData(), appName, "Logs"),
    callRulesFile: () => appFile("callRulesWindows", facts.unpacked),
    frontApp: async () => "",
    cue() {},
    spawnShiftHelper: (cfg) =>
      cfg?.win?.shiftHelper === true
        ? scripts.startScript(script("shiftkey.ps1"), [], ["pipe", "pipe", "inherit"])
        : null,
    spawnCallHelper: (rulesFile, cfg) =>
      cfg?.win?.callDetect === false
        ? null
        : scripts.startScript(script("calldetect.ps1"), [rulesFile], ["pipe", "pipe", "ignore"]),
    guardedSpawn(command, args) {
      const child = spawn(command, args.map(String), {
        stdio: "ignore",
        cwd: tmpdir(),
        env,
        windowsHide: true,
      });
      const endTree = () => {
        const end = ["/PID", String(child.pid), "/T", "/F"];
        spawn("taskkill", end, { stdio: "ignore", env, windowsHide: true }).on("error", () => {});
      };
      const forget = () => facts.process.removeListener("exit", endTree);
      facts.process.once("exit", endTree);
      child.once("exit", forget);
      child.once("error", forget);
      return child;
    },
    whisper: () =>
      enginePaths(facts, engineDir(), (_, bundled) => (bundled && facts.exists(bundled) ? bundled : null)),
    ffmpeg: () => ffmpegPath(facts, [facts.downloaded("ffmpeg", engineDir())]),
    tray: {
      icon: () => ({ file: appFile("trayWindows", facts.appFolder) }),
      setTitle: (tray, text) => tray.setTooltip(text),
    },
    packaged: facts.packaged,
    release: facts.release,
  };
  return platform;
}
