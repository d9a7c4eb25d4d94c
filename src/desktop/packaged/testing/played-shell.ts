/*
 * Plays enough of Electron's module in memory for the application to run in a test without it.
 * Windows, trays and notifications are event emitters that enter themselves in lists, so a test
 * can find them and emit what the system would. Calls that matter are written to `did` in the
 * order in which they come. Readiness, exit and screen capture are driven from outside, through
 * `getReady`, `exited` and `capture`.
 */
import { EventEmitter } from "node:events";
import { existsSync } from "node:fs";
import type { Shell } from "../create.ts";

type Capture = (request: object, answer: (streams: unknown) => void) => void;
type Played = {
  screens?: () => Promise<object[]>;
  /** Where the application lies that the shell runs. */
  application?: string;
  /** The folder of the system's own folders. */
  system?: string;
  isPackaged?: boolean;
  /** Otherwise it is ready once `getReady` is called. */
  isReady?: boolean;
};

/**
 * As much of the shell's module as the application asks for. What the real one refuses, it refuses too: nothing on the
 * screen before it is ready, and no word with a window that is gone.
 */
export function playShell(options: Played = {}) {
  // The default application path is this module's own file, a path that surely exists.
  const { screens = async () => [], application = import.meta.filename, system = "" } = options;
  const did: string[] = [];
  const windows: ShellWindow[] = [];
  const trays: ShellTray[] = [];
  const notifications: ShellNotification[] = [];
  let { isReady = true } = options;
  let answerCapture: Capture = () => {};
  let tellReady = () => {};
  // A promise runs its function at once, so `tellReady` is the real resolver before anything below
  // can call it.
  const ready = new Promise<void>((resolve) => {
    tellReady = resolve;
  });
  let tellExit = (_code: number) => {};
  const exited = new Promise<number>((resolve) => {
    tellExit = resolve;
  });
  function getReady(): void {
    isReady = true;
    tellReady();
  }
  // A shell that starts ready must also resolve `whenReady`; the flag alone would leave its
  // callers waiting.
  if (isReady) getReady();
  function needsReady(what: string): void {
    if (!isReady) throw new Error(`${what} can't be used before the app is ready`);
  }

  // The base of windows and pages, which can both be destroyed while somebody still holds them.
  class Gone extends EventEmitter {
    gone = false;
    isDestroyed = () => this.gone;
    /**
     * The check comes before the entry, so `did` lists only calls that reached a living object; a
     * call on a gone one throws and leaves no trace.
     */
    use(what: string): void {
      if (this.gone) throw new TypeError("Object has been destroyed");
      did.push(what);
    }
  }
  class ShellPage extends Gone {
    /**
     * A window makes its page before it enters itself in `windows`, so the first page gets 1 and
     * the second 2. Destroyed windows stay in the list, which keeps their numbers from being given
     * again.
     */
    id = windows.length + 1;
    ipc = new EventEmitter();
    mainFrame = { url: "" };
    setWindowOpenHandler = () => {};
    getURL = () => this.mainFrame.url;
    /**
     * Only the channel is logged; a test can't see the arguments here.
     */
    send = (channel: string) => this.use(`send ${channel}`);
    insertCSS = async () => "";
    /**
     * The log entry is the script itself. On a gone page the throw becomes a rejected promise,
     * since the method is async.
     */
    async executeJavaScript(script: string): Promise<void> {
      this.use(script);
    }
  }
  class ShellWindow extends Gone {
    webContents = new ShellPage();
    id = this.webContents.id;
    constructor(readonly options: Record<string, unknown>) {
      super();
      needsReady("BrowserWindow");
      windows.push(this);
    }
    async loadFile(file: string): Promise<void> {
      this.use(`load ${file}`);
      // The address is set before the event, so that whoever hears "did-finish-load" already reads
      // the new one. Both events have been sent by the time the caller gets its promise.
      this.webContents.mainFrame.url = file;
      this.webContents.emit("did-finish-load");
      this.emit("ready-to-show");
    }
    getBounds = () => ({ x: 1, y: 2, width: 3, height: 4 });
    setBounds = () => {};
    hide = () => this.use("hide");
    show = () => this.use("show");
    /**
     * Logged just like `show`, so the two can't be told apart in `did`.
     */
    showInactive = () => this.use("show");
    focus = () => this.use("focus");
    /**
     * Answers true even after `hide`. The entry "look" shows that somebody asked, and asking a
     * gone window throws.
     */
    isVisible = () => {
      this.use("look");
      return true;
    };
    isMinimized = () => false;
    isFocused = () => false;
    isFullScreen = () => false;
    setTitle = () => {};
    setMenuBarVisibility = () => {};
    setContentProtection = () => {};
    setAlwaysOnTop = () => {};
    setVisibleOnAllWorkspaces = () => {};
    setIgnoreMouseEvents = () => {};
    close(): void {
      let kept = false;
      // Listeners run during `emit`, so `kept` is settled when the next line reads it. A refusal
      // that comes later has no effect.
      this.emit("close", { preventDefault: () => (kept = true) });
      if (!kept) this.destroy();
    }
    destroy(): void {
      // Window and page are gone before "closed" is sent, so its listeners already find both
      // destroyed.
      this.gone = this.webContents.gone = true;
      this.emit("closed");
    }
  }
  class ShellTray extends EventEmitter {
    constructor(readonly icon: unknown) {
      super();
      needsReady("Tray");
      trays.push(this);
    }
    setTitle = () => {};
    setToolTip = () => {};
    /**
     * The last menu that popped up. As `buildFromTemplate` hands its template back unchanged, a
     * test reads the plain list of items here.
     */
    shown: unknown;
    popUpContextMenu = (menu: unknown) => void (this.shown = menu);
    destroy = () => {};
  }
  class ShellNotification extends EventEmitter {
    static isSupported = () => true;
    constructor() {
      super();
      notifications.push(this);
    }
    show = () => {};
    close = () => {};
  }

  // The switches present at the start; `removeSwitch` takes them out, so a test sees which ones
  // are left.
  const switches = new Set(["remote-debugging-port", "renderer-cmd-prefix", "lang"]);
  const app = Object.assign(new EventEmitter(), {
    isPackaged: options.isPackaged ?? true,
    commandLine: { removeSwitch: (name: string) => void switches.delete(name) },
    whenReady: () => ready,
    getAppPath: () => application,
    getPath(name: string) {
      // One folder that can't be found, so that callers meet this failure too. Any other name is
      // joined to `system`: with "/sys", "logs" gives "/sys/logs".
      if (name === "downloads") throw new Error("Failed to get 'downloads' path");
      return `${system}/${name}`;
    },
    setPath(_name: string, folder: string) {
      // Refuses a folder that isn't on the disk. An accepted one isn't remembered, so `getPath`
      // answers as before.
      if (!existsSync(folder)) throw new Error("ENOENT");
    },
    setName() {},
    setAppUserModelId() {},
    setAboutPanelOptions() {},
    requestSingleInstanceLock: () => true,
    getPreferredSystemLanguages: () => ["en-US"],
    getLocale: () => "en-US",
    isDefaultProtocolClient: () => true,
    setAsDefaultProtocolClient: () => true,
    focus() {},
    // Settles `exited` instead of ending the test's own process. A promise settles once, so the
    // first code counts.
    exit: (code: number) => tellExit(code),
  });
  const display = { id: 1, bounds: { x: 0, y: 0, width: 1440, height: 900 } };
  const onScreen = () => {
    needsReady("screen");
    return { ...display, workArea: display.bounds };
  };
  const session = {
    registerPreloadScript() {},
    setPermissionCheckHandler() {},
    setPermissionRequestHandler() {},
    // Keeps the application's handler for `capture` to call. Until one is set, a capture request
    // stays unanswered.
    setDisplayMediaRequestHandler: (handler: Capture) => void (answerCapture = handler),
  };
  const shell = {
    app,
    BrowserWindow: ShellWindow,
    Menu: { buildFromTemplate: (template: object[]) => template, setApplicationMenu() {} },
    Tray: ShellTray,
    Notification: ShellNotification,
    clipboard: { readText: async () => "", writeText: async () => {} },
    desktopCapturer: { getSources: screens },
    dialog: { showMessageBox: async () => ({ response: 0 }) },
    globalShortcut: { register: () => true, unregister() {} },
    nativeImage: { createEmpty: () => ({}) },
    nativeTheme: { shouldUseDarkColors: false },
    net: {
      isOnline: () => false,
      fetch: () => Promise.reject(new Error("net::ERR_INTERNET_DISCONNECTED")),
    },
    powerMonitor: new EventEmitter(),
    powerSaveBlocker: {
      // `push` returns the new length of the log, which serves as the blocker's id: after two
      // earlier entries, `start` answers 3.
      start: (type: string) => did.push(`start ${type}`),
      stop: (id: number) => did.push(`stop ${id}`),
    },
    safeStorage: { isEncryptionAvailable: () => false },
    screen: {
      getCursorScreenPoint: () => ({ x: 0, y: 0 }),
      getDisplayNearestPoint: onScreen,
      getPrimaryDisplay: onScreen,
    },
    session: {
      // A getter, so that the check runs when the session is read. As a plain field it would throw
      // while a shell that isn't ready is being built.
      get defaultSession() {
        needsReady("Session");
        return session;
      },
    },
    shell: {},
    systemPreferences: { getMediaAccessStatus: () => "granted", askForMediaAccess: async () => true },
  };
  return {
    shell: shell as unknown as Shell,
    app,
    /** What the shell was started with. */
    switches,
    did,
    windows,
    trays,
    notifications,
    getReady,
    exited,
    /** The page of this frame asks for the screen. */
    capture: (frame: object | null, answer: Parameters<Capture>[1]) => answerCapture({ frame }, answer),
  };
}
