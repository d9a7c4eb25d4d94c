import { spawn } from "node:child_process";
import { readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { messageOf } from "../../base/error-message.ts";
import type { AppEvents, Desktop, DesktopApp, MediaKind } from "../desktop.ts";
import type { DesktopPage, DesktopWindow, PageOptions } from "../window.ts";
import { type AacSettings, createAacEncoders } from "./aac-frames.ts";
import type { Browser } from "./browser.ts";
import { showSurroundings } from "./desk.ts";
import { createEvents } from "./events.ts";
import { type Folders, systemFolders } from "./folders.ts";
import { createHand, type Ended, type Hand } from "./hand.ts";
import { lockInstance } from "./instance-lock.ts";
import { createKeyStore } from "./key-store.ts";
import { hearFile } from "./microphone-file.ts";
import { type ChromiumPage, createPage } from "./page.ts";
import { joinBrowser, OFF_SCREEN, type Running, startBrowser } from "./running-browser.ts";
import { createSurroundings } from "./surroundings.ts";
import { moveToTrash } from "./trash.ts";
import { type ChromiumWindow, createWindow } from "./window.ts";

export type ChromiumOptions = {
  /** The folder that the code runs from, with its package.json. */
  appFolder: string;
  /** The folder of the built pages. */
  pages: string;
  /** A recording that takes the microphone's place. */
  hear?: string;
  languages?: string[];
  folders?: Partial<Folders>;
  environment?: NodeJS.ProcessEnv;
  /** A browser shared with others, off screen; each desktop keeps its pages' storage to itself. */
  sharedBrowser?: () => Browser;
  /** Ends this process, and starts a new one when asked for. */
  end?: (ended: Ended) => void;
  complain?: (text: string) => void;
};

export type ChromiumDesktop = Desktop & {
  hand: Hand;
  /** Closes everything without the application's farewell. */
  stop(): Promise<void>;
};

/**
 * The desktop of a developer's machine and of the tests: Chromium draws the windows, off screen where there is no
 * display. What a browser lacks is shown on a small page of the host's own.
 */
export function createChromiumDesktop(options: ChromiumOptions): ChromiumDesktop {
  const { environment = process.env, complain = console.error, end = endProcess } = options;
  const folders = { ...systemFolders(environment), ...options.folders };
  const languages = options.languages ?? [Intl.DateTimeFormat().resolvedOptions().locale];
  const hasDisplay = process.platform !== "linux" || environment.DISPLAY || environment.WAYLAND_DISPLAY;
  const onDisplay = !options.sharedBrowser && Boolean(hasDisplay);
  const hostScript = readFileSync(join(options.pages, "desktop/host-bridge.js"), "utf8");
  const { on, emit } = createEvents<AppEvents>();
  const windows = new Map<DesktopWindow, ChromiumWindow>();
  const refused = new Set<MediaKind>();
  const shortcuts = new Map<string, () => void>();
  const encoders = createAacEncoders();
  const opened: string[] = [];
  const schemes = new Set<string>();
  let settingsFolder = join(folders.applicationData, "quorvane");
  let display = OFF_SCREEN;
  let online = true;
  let clipboard = "";
  let relaunch = false;
  let quitting = false;
  let focused: DesktopWindow | null = null;
  let lastId = 0;
  let lock: { release(): void } | null = null;
  let mayUse: (page: DesktopPage | null, permission: string) => boolean = () => true;
  let mayCapture: (page: DesktopPage | null) => boolean = () => false;
  let showDesk = () => {};
  let isDesk = (_target: unknown) => false;
  let tellEnded: (ended: Ended) => void;
  const ended = new Promise<Ended>((resolve) => {
    tellEnded = resolve;
  });

  const surroundings = createSurroundings({ changed: () => showDesk(), roles: { quit } });

  // The browser starts with the first who needs it: a second launch only hands over its arguments.
  let starting: Promise<Running> | undefined;
  const running = () => (starting ??= start());

  async function start(): Promise<Running> {
    const ready = options.sharedBrowser
      ? await joinBrowser(options.sharedBrowser())
      : await startBrowser({
          folder: join(settingsFolder, "chromium"),
          onDisplay,
          environment,
          ...(options.hear ? { hear: options.hear } : {}),
          makeDesk,
        });
    display = ready.display;
    ready.browser.protocol.listen(({ method, params }) => {
      if (method === "Target.targetDestroyed") {
        windowOf(params.targetId)?.closedByPerson();
        // Without the host's own page nobody reaches the tray any more.
        if (isDesk(params.targetId)) quit();
      }
      const made = params.targetInfo as { targetId: string; openerId?: string } | undefined;
      if (method === "Target.targetCreated" && made?.openerId && windowOf(made.openerId))
        ready.browser.protocol.send("Target.closeTarget", { targetId: made.targetId }).catch(() => {});
    });
    await ready.browser.protocol.send("Target.setDiscoverTargets", { discover: true });
    return ready;
  }

  const windowOf = (target: unknown) => [...windows.values()].find(({ page }) => page.isTarget(target));

  async function makeDesk(browser: Browser, target: string): Promise<DesktopPage> {
    const desk = makePage({ bridge: join(options.pages, "desktop/desk-bridge.js") }, async () => ({
      browser,
      target,
    }));
    await desk.load(join(options.pages, "desktop/desk.html"));
    isDesk = desk.isTarget;
    showDesk = showSurroundings(desk.page, surroundings.sight);
    return desk.page;
  }

  function makePage(page: PageOptions, open: () => Promise<{ browser: Browser; target: string }>) {
    const made: ChromiumPage = createPage({
      id: ++lastId,
      options: page,
      hostScript,
      languages,
      open,
      answer,
      complain,
      focused(has) {
        // Off screen every page believes that it has the keyboard.
        if (onDisplay) [...windows.values()].find((one) => one.page === made)?.keyboard(has);
      },
    });
    return made;
  }

  function answer(page: DesktopPage, what: string, [first, second, third]: unknown[]): unknown {
    const encoder = `${page.id}:${first}`;
    if (what === "encode") return encoders.encode(encoder, second as AacSettings, third as Uint8Array);
    if (what === "finish encoding") return encoders.finish(encoder);
    if (what === "drop encoder") return encoders.drop(encoder);
    const isScreen = first === "display-capture";
    const allowed =
      !refused.has(isScreen ? "screen" : "microphone") &&
      mayUse(page, String(first)) &&
      (!isScreen || mayCapture(page));
    return allowed ? "" : "Permission denied";
  }

  function createDesktopWindow(about: Parameters<Desktop["windows"]["create"]>[0]): DesktopWindow {
    const page = makePage(about.page, async () => {
      const { browser, openPage } = await running();
      return { browser, target: await openPage() };
    });
    const made = createWindow({
      id: page.page.id,
      options: about,
      page,
      onDisplay,
      display: () => display,
      takeFocus(window, has) {
        if (has) focused = window;
        else if (focused === window) focused = null;
      },
      hasFocus: (window) => focused === window,
      closed(window) {
        windows.delete(window);
        encoders.dropAll(`${window.page.id}:`);
        if (windows.size === 0 && !quitting) emit("all windows closed");
      },
    });
    windows.set(made.window, made);
    page.page.on("process gone", (gone) => emit("page process gone", page.page, gone));
    emit("page made", page.page);
    return made.window;
  }

  function quit(): void {
    if (quitting) return;
    quitting = true;
    emit("about to quit");
    for (const window of [...windows.keys()]) window.destroy();
    finish(0);
  }

  function finish(code: number): void {
    quitting = true;
    lock?.release();
    tellEnded({ code, relaunch });
    end({ code, relaunch });
  }

  const app: DesktopApp = {
    setName() {},
    setWindowsId() {},
    facts: () => ({
      version: JSON.parse(readFileSync(join(options.appFolder, "package.json"), "utf8")).version,
      packaged: false,
      appFolder: options.appFolder,
      executable: process.execPath,
      arguments: process.argv.slice(2),
      settingsFolder,
      ...folders,
    }),
    setSettingsFolder: (folder) => void (settingsFolder = folder),
    lockSingleInstance() {
      lock ??= lockInstance(settingsFolder, process.argv.slice(2), (args) => emit("second launch", args));
      return lock !== null;
    },
    quit,
    exit: finish,
    relaunch: () => void (relaunch = true),
    preferredLanguages: () => languages,
    locale: () => languages[0] ?? "en",
    isOnline: () => online,
    setDockIcon() {},
    setDockVisible() {},
    bringToFront() {},
    setAboutPanel() {},
    showAboutPanel() {},
    setMenu() {},
    handlesScheme: (scheme) => schemes.has(scheme),
    handleScheme: (scheme) => schemes.add(scheme).has(scheme),
    prefersDark: () => false,
    on(event, run) {
      on(event, run);
      if (event === "ready")
        running().then(run as () => void, (error: unknown) => {
          complain(messageOf(error));
          finish(1);
        });
    },
  };

  /** Gives something to the program that the person has for it. */
  function handOut(address: string): void {
    opened.push(address);
    if (!onDisplay) return;
    const opener = { darwin: "open", win32: "explorer" }[process.platform as string] ?? "xdg-open";
    spawn(opener, [address], { detached: true, stdio: "ignore" })
      .on("error", () => {})
      .unref();
  }

  const desktop: Desktop = {
    app,
    windows: { create: createDesktopWindow },
    tray: surroundings.tray,
    displays: {
      pointer: () => ({ x: display.workArea.x, y: display.workArea.y }),
      nearest: () => display,
      primary: () => display,
    },
    media: {
      setPermissionRule: (allows) => void (mayUse = allows),
      answerDisplayCapture: (allows) => void (mayCapture = allows),
      listScreens: async () => [{ id: `screen:${display.id}`, name: "Screen" }],
      access: (kind) => (refused.has(kind) ? "denied" : "granted"),
      askForMicrophone: async () => !refused.has("microphone"),
    },
    notifications: surroundings.notifications,
    dialogs: surroundings.dialogs,
    clipboard: { readText: () => clipboard, writeText: (text) => void (clipboard = text) },
    files: {
      async openPath(path) {
        handOut(path);
        return "";
      },
      openAddress: async (address) => handOut(address),
      showInFolder: (path) => handOut(dirname(path)),
      trash: (path) => moveToTrash(path, folders.trash),
    },
    keyStore: createKeyStore(() => join(settingsFolder, "developer.key")),
    shortcuts: {
      register(keys, run) {
        if (shortcuts.has(keys)) return false;
        shortcuts.set(keys, run);
        return true;
      },
      unregister: (keys) => void shortcuts.delete(keys),
      unregisterAll: () => shortcuts.clear(),
    },
  };

  return {
    ...desktop,
    hand: createHand({
      sight: surroundings.sight,
      windows,
      async hear(recording) {
        const { microphoneFile } = (await running()).browser;
        if (!microphoneFile) throw new Error("The real microphone is in use.");
        await hearFile(recording, microphoneFile);
      },
      refused,
      setOnline: (now) => void (online = now),
      shortcuts,
      emit,
      opened,
      ended,
    }),
    async stop() {
      quitting = true;
      for (const window of [...windows.keys()]) window.destroy();
      encoders.dropAll();
      lock?.release();
      await (await starting)?.stop();
    },
  };
}

function endProcess({ code, relaunch }: Ended): void {
  if (relaunch) {
    const again = [...process.execArgv, ...process.argv.slice(1)];
    spawn(process.execPath, again, { detached: true, stdio: "inherit" }).unref();
  }
  process.exit(code);
}
