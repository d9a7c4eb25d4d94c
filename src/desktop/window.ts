import type { ProcessGone, Rectangle } from "./desktop.ts";

export type WindowOptions = {
  width: number;
  height: number;
  minWidth?: number;
  minHeight?: number;
  /** Centred when no position is given. */
  x?: number;
  y?: number;
  title?: string;
  background?: string;
  /** Made hidden; `show` or `showInactive` brings it up. */
  hidden?: boolean;
  frameless?: boolean;
  /** The title bar is part of the page; the system's buttons float over it at this place. */
  insetTitleBar?: { buttons?: { x: number; y: number } };
  transparent?: boolean;
  resizable?: boolean;
  shadow?: boolean;
  alwaysOnTop?: boolean;
  focusable?: boolean;
  skipTaskbar?: boolean;
  page: PageOptions;
};

export type PageOptions = {
  /** The bridge script: it runs before the page's own scripts and is all that the page can reach. */
  bridge?: string;
  /** Further words for the bridge script, e.g. `--quorvel-ui-lang=ar`. */
  arguments?: string[];
  sandboxed?: boolean;
  scripts?: boolean;
  /** False keeps timers and sound going while the window can't be seen. */
  throttled?: boolean;
  /** Sound may start without a click. */
  autoplay?: boolean;
};

/** A window or page that is gone takes every call in silence; what is awaited of it fails. */
export type DesktopWindow = {
  readonly id: number;
  readonly page: DesktopPage;
  /** Resolves once the page has loaded. */
  load(file: string, options?: { query?: Record<string, string> }): Promise<void>;
  show(): void;
  /** Shows the window and leaves the keyboard where it is. */
  showInactive(): void;
  hide(): void;
  focus(): void;
  minimize(): void;
  restore(): void;
  /** Asks the window to close: "closing" comes first and may be refused. */
  close(): void;
  /** Removes the window without asking; only "closed" comes. */
  destroy(): void;
  setBounds(bounds: Partial<Rectangle>): void;
  bounds(): Rectangle;
  setTitle(title: string): void;
  isVisible(): boolean;
  isMinimized(): boolean;
  isFocused(): boolean;
  isFullScreen(): boolean;
  isDestroyed(): boolean;
  setMenuBarVisible(visible: boolean): void;
  /** Leaves the window out of screenshots and shared screens. */
  excludeFromCapture(excluded: boolean): void;
  /** "screen-saver" floats above full-screen programs too. */
  setAlwaysOnTop(on: boolean, level?: "normal" | "screen-saver"): void;
  setOnEveryDesktop(on: boolean, options?: { overFullScreen?: boolean }): void;
  /** Clicks go through to what lies below. */
  setClickThrough(on: boolean): void;
  on<K extends keyof WindowEvents>(event: K, run: (...args: WindowEvents[K]) => void): void;
};

export type WindowEvents = {
  /** The first picture of the page is there: a window shown now doesn't flash. */
  "first paint": [];
  /** `keep` refuses the closing. */
  closing: [closing: { keep(): void }];
  closed: [];
  shown: [];
  hidden: [];
  minimized: [];
  restored: [];
  focused: [];
  "full screen": [on: boolean];
};

/** A value that crosses between the main process and a page: JSON, and bytes as Uint8Array. */
type Message = unknown;

export type DesktopPage = {
  readonly id: number;
  /** A message may be lost until the page has loaded. */
  send(channel: string, ...args: Message[]): void;
  /** Hears the messages of this page alone, so that their sender is known. */
  onMessage(run: (channel: string, args: Message[]) => void): void;
  /**
   * Runs a script as if the person had pressed something, and answers its awaited result. Scripts reach the page
   * in the order in which they are sent, also when nobody waits for the one before.
   */
  run(script: string): Promise<unknown>;
  insertStyle(css: string): Promise<string>;
  removeStyle(key: string): Promise<void>;
  reload(): void;
  toPicture(): Promise<Uint8Array>;
  toPdf(options?: PdfOptions): Promise<Uint8Array>;
  isDestroyed(): boolean;
  address(): string;
  /** Decides each attempt to leave the page; of several rules all must allow it. No page opens new windows. */
  guard(allowsNavigation: (address: string) => boolean): void;
  on<K extends keyof PageEvents>(event: K, run: (...args: PageEvents[K]) => void): void;
};

export type PageEvents = { loaded: []; "process gone": [gone: ProcessGone] };

export type PdfOptions = {
  /** Inches. */
  margins?: { top: number; bottom: number; left: number; right: number };
  scale?: number;
  background?: boolean;
  header?: string;
  footer?: string;
};
