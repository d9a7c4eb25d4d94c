/*
 * Plays a whole `Desktop` for the application without a screen: a proxy answers for what isn't
 * spelled out, while the recorder's page, the shortcuts and the tray's menu really work. A script
 * that the application runs in a window goes to the `RecorderPage`, and what that page says comes
 * back to the listeners of the same window. From the other side the caller emits the application's
 * events and presses keys or menu entries, all held in the state of one `silentDesktop` call.
 */
import { createEvents } from "../../src/desktop/events.ts";
import type {
  AppEvents,
  Desktop,
  DesktopPage,
  DesktopWindow,
  MenuItem,
  Tray,
} from "../../src/desktop/index.ts";

/** What the recorder's page says to the application, and what the application has it do. */
export type RecorderPage = {
  run(script: string, say: (channel: string, ...args: unknown[]) => void): unknown;
  gone(): void;
};

/** All that isn't given does nothing and answers nothing. */
const silent = <Thing extends object>(given: Partial<Thing>): Thing =>
  new Proxy(given, {
    // `then` has to read as undefined: a function there that does nothing would leave an `await`
    // on such an object waiting forever.
    get: (target, name) => (name in target || name === "then" ? Reflect.get(target, name) : () => {}),
  }) as Thing;

/**
 * A desktop without a screen: only the recorder's page is played, the keys and the tray's menu. `begin` has the application
 * start.
 */
export function silentDesktop(folder: string, recorder: () => RecorderPage) {
  const { on, emit } = createEvents<AppEvents>();
  const keys = new Map<string, () => void>();
  let menu: MenuItem[] = [];
  let pages = 0;

  function create(): DesktopWindow {
    const heard: ((channel: string, args: unknown[]) => void)[] = [];
    let page: RecorderPage | undefined;
    let isGone = false;
    const destroy = () => {
      // Set before `gone`, so that whatever the page still says while it closes reaches no
      // listener.
      isGone = true;
      page?.gone();
    };
    // `++pages` is evaluated first, so a window and its page share one number: both are 1 for the
    // first window.
    return silent<DesktopWindow>({
      id: ++pages,
      page: silent<DesktopPage>({
        id: pages,
        onMessage: (run) => void heard.push(run),
        run: async (script) =>
          page?.run(script, (channel, ...args) => {
            if (!isGone) for (const run of heard) run(channel, args);
          }),
        insertStyle: async () => "",
        isDestroyed: () => isGone,
      }),
      async load(file) {
        // Other files leave `page` undefined, and a script run there answers undefined.
        if (file.endsWith("recorder.html")) page = recorder();
      },
      destroy,
      close: destroy,
      isDestroyed: () => isGone,
      isVisible: () => false,
      isFocused: () => false,
    });
  }

  const screen = { x: 0, y: 0, width: 1440, height: 900 };
  const display = { id: 1, bounds: screen, workArea: screen };
  const desktop: Desktop = {
    app: silent<Desktop["app"]>({
      facts: () => ({
        packaged: false,
        executable: process.execPath,
        arguments: [],
        settingsFolder: `${folder}/settings`,
        applicationData: folder,
        downloads: () => `${folder}/downloads`,
        temporary: `${folder}/temporary`,
      }),
      lockSingleInstance: () => true,
      preferredLanguages: () => ["en"],
      locale: () => "en",
      isOnline: () => true,
      on,
    }),
    windows: { create },
    tray: {
      create: () =>
        silent<Tray>({
          setMenu(items) {
            menu = items;
          },
        }),
    },
    displays: { pointer: () => screen, nearest: () => display, primary: () => display },
    media: silent<Desktop["media"]>({ access: () => "granted", askForMicrophone: async () => true }),
    notifications: silent<Desktop["notifications"]>({ supported: () => false }),
    dialogs: silent<Desktop["dialogs"]>({}),
    clipboard: { readText: async () => "", async writeText() {} },
    fetch: () => Promise.reject(new Error("This desktop has no network.")),
    files: silent<Desktop["files"]>({ openPath: async () => "" }),
    keyStore: {
      available: () => false,
      encrypt: (text) => Buffer.from(text),
      decrypt: (data) => Buffer.from(data).toString(),
    },
    shortcuts: {
      // `set` returns the map, so this answers true even for a name that is taken, whose function
      // is then replaced.
      register: (name, run) => keys.set(name, run).has(name),
      unregister: (name) => void keys.delete(name),
      unregisterAll: () => keys.clear(),
    },
  };
  return {
    desktop,
    begin: () => emit("ready"),
    end: () => emit("about to quit"),
    wake: () => emit("resume"),
    /** The keys that the application listens for now. */
    keys,
    /** Clicks on the tray's first entry whose name begins so. */
    choose(label: string): void {
      // An entry comes before those of its submenu, and the first match counts: if that one has no
      // `click`, this throws without looking further.
      const item = entriesOf(menu).find((one) => one.label?.startsWith(label));
      if (!item?.click) throw new Error(`The tray has no "${label}".`);
      item.click();
    },
  };
}

type Entry = { label?: string; click?(): void; submenu?: MenuItem[] };
/**
 * A menu of A and B, with C below B, becomes A, B, C.
 */
const entriesOf = (menu: MenuItem[]): Entry[] =>
  (menu as Entry[]).flatMap((item) => [item, ...entriesOf(item.submenu ?? [])]);
