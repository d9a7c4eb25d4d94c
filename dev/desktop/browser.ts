import { spawn } from "node:child_process";
import { accessSync, constants, existsSync, mkdirSync } from "node:fs";
import type { Socket } from "node:net";
import { delimiter, join } from "node:path";
import { createProtocol, type Protocol } from "./protocol.ts";

type BrowserOptions = {
  /** The browser keeps its own files and the pages' storage here. */
  profile: string;
  /** Shows real windows; otherwise pages are drawn off screen. */
  display: boolean;
  /** Takes the place of the microphone. It is read anew whenever a page opens the microphone. */
  microphoneFile?: string;
  environment?: NodeJS.ProcessEnv;
};

export type Browser = {
  protocol: Protocol;
  display: boolean;
  microphoneFile?: string;
  /** From the first use to the last one let go, the running browser keeps this process from ending. */
  use(): () => void;
  /** Resolves with the reason when the browser has ended. */
  ended: Promise<string>;
  stop(): Promise<void>;
};

const FLAGS = [
  // When this process ends, however it ends, the pipe closes and the browser goes too.
  "--remote-debugging-pipe",
  "--no-first-run",
  "--no-default-browser-check",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-default-apps",
  "--disable-extensions",
  "--disable-sync",
  "--disable-search-engine-choice-screen",
  // The last three open hidden pages of the browser's own, which cost more than all of ours.
  "--disable-features=Translate,MediaRouter,WebUIOmniboxPopup,WebUIOmniboxAimPopup,SpareRendererForSitePerProcess",
  // Time fields speak the page's language, and so count 24 hours, whatever this computer's language is.
  "--enable-blink-features=LangAttributeAwareFormControlUI",
  "--disable-popup-blocking",
  "--password-store=basic",
  "--use-mock-keychain",
  "--test-type",
  // Sound is recorded in windows that nobody sees.
  "--disable-background-timer-throttling",
  "--disable-backgrounding-occluded-windows",
  "--disable-renderer-backgrounding",
  "--autoplay-policy=no-user-gesture-required",
  // Permissions are asked of the application, by the script that every page begins with.
  "--use-fake-ui-for-media-stream",
];

/** Starts the Chromium that draws the windows on developers' machines and in tests. */
export function launchBrowser(options: BrowserOptions): Browser {
  const { profile, display, microphoneFile, environment = process.env } = options;
  mkdirSync(profile, { recursive: true });
  const flags = [...FLAGS, `--user-data-dir=${profile}`, "--app=data:,"];
  if (!display) flags.push("--headless=new");
  if (process.getuid?.() === 0) flags.push("--no-sandbox");
  if (microphoneFile)
    flags.push(
      "--use-fake-device-for-media-stream",
      `--use-file-for-fake-audio-capture=${microphoneFile}%noloop`,
    );
  const child = spawn(findChromium(environment), flags, {
    stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
    env: environment,
  });
  const pipes = [child.stdio[3], child.stdio[4]] as [Socket, Socket];
  const protocol = createProtocol(pipes[0], pipes[1]);
  let users = 0;
  const ended = new Promise<string>((resolve) => {
    const end = (why: string) => {
      protocol.end(why);
      resolve(why);
    };
    child.on("exit", (code, signal) => end(`The browser has ended (${signal ?? code}).`));
    child.on("error", (error) => end(`The browser could not be started: ${error.message}`));
  });

  return {
    protocol,
    display,
    ...(microphoneFile ? { microphoneFile } : {}),
    ended,
    use() {
      if (users++ === 0) for (const part of [child, ...pipes]) part.ref();
      return () => {
        if (--users === 0) for (const part of [child, ...pipes]) part.unref();
      };
    },
    async stop() {
      protocol.send("Browser.close").catch(() => {});
      const late = setTimeout(() => child.kill("SIGKILL"), 3000);
      await ended;
      clearTimeout(late);
    },
  };
}

/** `QUORVEL_CHROMIUM` names another browser of the same kind. */
function findChromium(environment: NodeJS.ProcessEnv): string {
  const folders = (environment.PATH ?? "").split(delimiter);
  const places = [
    ...(environment.QUORVEL_CHROMIUM ? [environment.QUORVEL_CHROMIUM] : []),
    ...["chromium", "chromium-browser", "google-chrome", "chrome"].flatMap((name) =>
      folders.map((folder) => join(folder, name)),
    ),
    "/Applications/Chromium.app/Contents/MacOS/Chromium",
    "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
    ...[environment.ProgramFiles, environment["ProgramFiles(x86)"]].flatMap((folder) =>
      folder ? [join(folder, "Google/Chrome/Application/chrome.exe")] : [],
    ),
  ];
  const found = places.find(isProgram);
  if (!found) throw new Error("Chromium was not found. Install it, or name it in QUORVEL_CHROMIUM.");
  return found;
}

function isProgram(path: string): boolean {
  if (!existsSync(path)) return false;
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
