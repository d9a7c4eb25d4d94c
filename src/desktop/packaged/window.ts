/*
 * Wraps one Electron window in the application's own window type and translates the application's
 * window options into Electron's. Shell events are renamed and sent on, and calls are passed
 * through. The finished object goes to `silentOnceGone` with the answers that hold after the
 * window is destroyed. On the options' side, a value that is undefined is dropped at both levels,
 * the window's and its page's, so that the shell's own default applies.
 */
import type { BrowserWindow, BrowserWindowConstructorOptions } from "electron";
import { createEvents } from "../events.ts";
import type { DesktopPage, DesktopWindow, PageOptions, WindowEvents, WindowOptions } from "../window.ts";
import { refused, silentOnceGone } from "./once-gone.ts";

/** One window of the installed application. */
export function windowOf(window: BrowserWindow, page: DesktopPage, isQuitting: () => boolean): DesktopWindow {
  const { emit, on } = createEvents<WindowEvents>();
  window.on("ready-to-show", () => emit("first paint"));
  window.on("closed", () => emit("closed"));
  window.on("show", () => emit("shown"));
  window.on("hide", () => emit("hidden"));
  window.on("minimize", () => emit("minimized"));
  window.on("restore", () => emit("restored"));
  window.on("focus", () => emit("focused"));
  window.on("enter-full-screen", () => emit("full screen", true));
  window.on("leave-full-screen", () => emit("full screen", false));
  window.on("close", (event) => {
    // During a quit nobody hears "closing", so nobody can refuse it. Otherwise `keep` must be
    // called while the event is being handled, as the shell looks at the refusal right afterwards.
    if (!isQuitting()) emit("closing", { keep: () => event.preventDefault() });
  });

  // The answer of `bounds` once the window is gone. It is read here so that there is one even if
  // nobody ever asked, and renewed by each call of `bounds`, not by each move.
  let last = window.getBounds();
  const made: DesktopWindow = {
    id: window.id,
    page,
    load: (file, options) => window.loadFile(file, options),
    show: () => window.show(),
    showInactive: () => window.showInactive(),
    hide: () => window.hide(),
    focus: () => window.focus(),
    minimize: () => window.minimize(),
    restore: () => window.restore(),
    close: () => window.close(),
    destroy: () => window.destroy(),
    setBounds: (bounds) => window.setBounds(bounds),
    bounds: () => (last = window.getBounds()),
    setTitle: (title) => window.setTitle(title),
    isVisible: () => window.isVisible(),
    isMinimized: () => window.isMinimized(),
    isFocused: () => window.isFocused(),
    isFullScreen: () => window.isFullScreen(),
    isDestroyed: () => false,
    setMenuBarVisible: (visible) => window.setMenuBarVisibility(visible),
    excludeFromCapture: (excluded) => window.setContentProtection(excluded),
    // Without a level the window floats above ordinary windows only.
    setAlwaysOnTop: (onTop, level) => window.setAlwaysOnTop(onTop, level ?? "floating"),
    setOnEveryDesktop: (on, { overFullScreen = false } = {}) =>
      // Otherwise the shell hides the Dock icon for a moment each time.
      window.setVisibleOnAllWorkspaces(on, {
        visibleOnFullScreen: overFullScreen,
        skipTransformProcessType: true,
      }),
    setClickThrough: (on) => window.setIgnoreMouseEvents(on),
    on,
  };
  const no = () => false;
  return silentOnceGone(made, () => window.isDestroyed(), {
    load: refused,
    bounds: () => last,
    isDestroyed: () => true,
    isVisible: no,
    isMinimized: no,
    isFocused: no,
    isFullScreen: no,
  });
}

/** Leaves out options without a value: the shell would take them for a no. */
export function shellOptions({ page, ...window }: WindowOptions): BrowserWindowConstructorOptions {
  // These names differ from the shell's or mean the opposite: without `hidden`, `show` is true.
  // The rest goes through as it is.
  const { background, hidden, frameless, insetTitleBar, shadow, ...same } = window;
  // Without `insetTitleBar`, both title bar entries are undefined and fall away. `focusable` must
  // be exactly false to bring in `NEVER_ACTIVE`; left out, it adds nothing.
  return named({
    ...same,
    show: !hidden,
    frame: !frameless,
    hasShadow: shadow,
    backgroundColor: background,
    titleBarStyle: insetTitleBar && "hiddenInset",
    trafficLightPosition: insetTitleBar?.buttons,
    ...(window.focusable === false && NEVER_ACTIVE),
    webPreferences: pagePreferences(page),
  });
}

/** By itself, macOS hands an inactive window's page no clicks, and shows nothing but panels over a full-screen program. */
const NEVER_ACTIVE = { acceptFirstMouse: true, ...(process.platform === "darwin" && { type: "panel" }) };

/**
 * Has its own call of `named`, because that function looks only at the top level of what it is
 * given.
 */
const pagePreferences = (page: PageOptions) =>
  named({
    preload: page.bridge,
    additionalArguments: page.arguments,
    contextIsolation: true,
    sandbox: page.sandboxed,
    javascript: page.scripts,
    backgroundThrottling: page.throttled,
    // On Windows the spell checker fetches its dictionaries from a stranger's server.
    spellcheck: false,
    autoplayPolicy: page.autoplay ? ("no-user-gesture-required" as const) : undefined,
  });

/**
 * Drops only undefined; false, 0 and null stay, as they are real answers. { show: true, hasShadow:
 * undefined } becomes { show: true }.
 */
function named<Options extends object>(options: Options): Options {
  return Object.fromEntries(Object.entries(options).filter(([, value]) => value !== undefined)) as Options;
}
