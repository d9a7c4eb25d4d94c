import { type Clock, systemClock } from "../base/clock.ts";
import type { LogEvent } from "../base/log.ts";
import type { Desktop, DesktopWindow, MediaKind, MessageOptions } from "../desktop/index.ts";
import type { Language } from "../words/language.ts";
import { dialogText } from "../words/permissions.ts";

/** "not-needed": only macOS asks before it gives the computer's sound. */
type PermissionStatus = "granted" | "denied" | "restricted" | "not-determined" | "unknown" | "not-needed";

type PermissionSnapshot = {
  os: "mac" | "win" | "other";
  microphone: PermissionStatus;
  screen: PermissionStatus;
  screenRestart: boolean;
  busy: Record<MediaKind, boolean>;
};

type PermissionRequest = {
  kind?: MediaKind;
  status: PermissionStatus;
  /** The system's own prompt was raised. */
  prompted: boolean;
  /** The system's settings were opened. */
  opened: boolean;
  error?: "unknown_kind";
};

type PermissionsDeps = {
  desktop: Pick<Desktop, "media" | "dialogs" | "files">;
  platformId: string;
  /** The app window, over which the dialogs stand. */
  getWindow(): DesktopWindow | null;
  log: LogEvent;
  lang(): Language;
  clock?: Clock;
  /** How long the system may take to tell what the person has answered. */
  settleMs?: number;
};

const SETTINGS_URL = {
  mac: {
    microphone: "x-apple.systempreferences:com.apple.preference.security?Privacy_Microphone",
    screen: "x-apple.systempreferences:com.apple.preference.security?Privacy_ScreenCapture",
  },
  win: { microphone: "ms-settings:privacy-microphone" },
};

const isOff = (status: PermissionStatus) => status === "denied" || status === "restricted";

/** The microphone and the screen's sound: what the system allows, and the shortest way to allow it. */
export function createPermissions(deps: PermissionsDeps) {
  const { desktop, platformId, clock = systemClock, settleMs = 1500 } = deps;
  const isMac = platformId === "darwin";
  const isWindows = platformId === "win32";
  let screenAtStart: PermissionStatus | undefined;

  function status(kind: string): PermissionStatus {
    if (kind !== "microphone" && kind !== "screen") return "unknown";
    if (kind === "screen" && !isMac) return "not-needed";
    const now = access(kind);
    if (kind === "screen") screenAtStart ??= now;
    return now;
  }

  function access(kind: MediaKind): PermissionStatus {
    try {
      return desktop.media.access(kind);
    } catch {
      return "unknown";
    }
  }

  /** macOS lets a running application use the screen's sound only after a restart. */
  function restartNeeded(): boolean {
    if (!isMac) return false;
    const before = screenAtStart;
    return status("screen") === "granted" && before !== undefined && before !== "granted";
  }

  function snapshot(): PermissionSnapshot {
    return {
      os: isMac ? "mac" : isWindows ? "win" : "other",
      microphone: status("microphone"),
      screen: status("screen"),
      screenRestart: restartNeeded(),
      busy: { microphone: requests.microphone.isRunning(), screen: requests.screen.isRunning() },
    };
  }

  const askForMicrophone = shared(() => desktop.media.askForMicrophone().catch(() => false)).run;
  const open = (address: string) => desktop.files.openAddress(address).catch(() => {});
  const requests = { microphone: shared(requestMicrophone), screen: shared(requestScreen) };

  async function requestKind(kind: string): Promise<PermissionRequest> {
    if (kind !== "microphone" && kind !== "screen")
      return { status: "unknown", prompted: false, opened: false, error: "unknown_kind" };
    const request = await requests[kind].run();
    note("permissions.request", request);
    return request;
  }

  async function requestMicrophone(): Promise<PermissionRequest> {
    const kind = "microphone";
    const before = status(kind);
    const answer = { kind, status: before, prompted: false, opened: false } as const;
    if (before === "granted") return answer;
    if (isMac && !isOff(before)) {
      await askForMicrophone();
      return { ...answer, status: status(kind), prompted: true };
    }
    if (!isMac && !isWindows) return answer;
    // A refusal can only be taken back in the system's settings; Windows has no prompt for desktop programs.
    await open(isMac ? SETTINGS_URL.mac.microphone : SETTINGS_URL.win.microphone);
    return { ...answer, opened: true };
  }

  async function requestScreen(): Promise<PermissionRequest> {
    const kind = "screen";
    const before = status(kind);
    if (!isMac || before === "granted") return { kind, status: before, prompted: false, opened: false };
    // Listing the screens makes macOS raise its own prompt the first time.
    await desktop.media.listScreens().catch(() => []);
    await new Promise<void>((resolve) => clock.setTimeout(resolve, settleMs));
    const now = status(kind);
    if (now !== "granted") await open(SETTINGS_URL.mac.screen);
    return { kind, status: now, prompted: true, opened: now !== "granted" };
  }

  /** The onboarding's last step: asks for the microphone, and says what macOS will ask at the first meeting. */
  const { run: request } = shared(async () => {
    if (isMac && status("microphone") === "not-determined") await askForMicrophone();
    const microphone = status("microphone");
    const words = dialogText(language());
    let explained = false;
    if (isOff(microphone) && (isMac || isWindows)) {
      const button = await ask({
        kind: "warning",
        title: words.micOffTitle,
        message: words.micOff,
        detail: isMac ? words.macMicDetail : words.winMicDetail,
        buttons: [isMac ? words.macOpen : words.winOpen, words.notNow],
        defaultButton: 0,
        cancelButton: 1,
      });
      if (button === 0) await open(isMac ? SETTINGS_URL.mac.microphone : SETTINGS_URL.win.microphone);
    }
    if (isMac && status("screen") !== "granted") {
      await ask({
        kind: "info",
        title: words.screenTitle,
        message: words.screen,
        detail: words.screenDetail,
        buttons: [words.ok],
        defaultButton: 0,
      });
      explained = true;
    }
    note("permissions", { microphone, explained });
    return { microphone, explained };
  });

  async function ask(options: MessageOptions): Promise<number | null> {
    try {
      const window = deps.getWindow();
      const parent = window && !window.isDestroyed() ? { parent: window } : {};
      return (await desktop.dialogs.message({ ...options, ...parent })).button;
    } catch {
      return null;
    }
  }

  function language(): Language {
    try {
      return deps.lang();
    } catch {
      return "en";
    }
  }

  function note(event: string, fields: Record<string, unknown>): void {
    try {
      deps.log(event, fields);
    } catch {
      // A log line is never worth a permission.
    }
  }

  return { status, snapshot, restartNeeded, requestKind, request };
}

export type Permissions = ReturnType<typeof createPermissions>;

/** A double click raises one prompt, and both callers get its answer. */
function shared<Answer>(ask: () => Promise<Answer>) {
  let running: Promise<Answer> | undefined;
  return {
    isRunning: () => running !== undefined,
    run(): Promise<Answer> {
      running ??= ask().finally(() => {
        running = undefined;
      });
      return running;
    },
  };
}
