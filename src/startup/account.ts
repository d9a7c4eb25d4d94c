import type { AppConfig } from "../app/index.ts";
import type { DesktopWindow, MenuItem } from "../desktop/index.ts";
import type { DiagUploadBody } from "../diagnostics/index.ts";
import type { MeetingRecord } from "../record/index.ts";
import type { Organisation } from "../shell/index.ts";
import type { Language } from "../words/language.ts";
import type { TrayWords } from "../words/tray.ts";

/** What a signed-in person and the app window bring to the rest of the application. */
export type Account = {
  /** The application works with the maker's server, whether somebody is signed in or not. */
  isOn(): boolean;
  signedIn(): boolean;
  isGuest(): boolean;
  /** False for a guest whose free meeting is used; the sign-in then shows by itself. */
  mayRecord(): boolean;
  organisations(): Organisation[];
  /** Speakers are told apart on the maker's server, so only an account wants a meeting's whole recording. */
  recordingWanted(meeting: MeetingRecord): boolean;
  recordingReady(id: string): void;
  /** The maker's words for the question after a long silence. */
  silenceWords(lang: Language): Promise<unknown>;
  sendDiagnostics(events: DiagUploadBody): Promise<unknown>;

  /** The app window, once there is one. */
  window(): DesktopWindow | null;
  /** Draws the window anew, soon. */
  refresh(): void;
  /** A line in the window's banner. */
  showNotice(notice: { kind: "info" | "error"; code: string; text: string }): void;
  /** Each answers false when there is no window to show. */
  showWindow(): boolean;
  openApp(view: string, id?: string): boolean;
  openLive(id: string): boolean;
  trayTop(words: TrayWords): MenuItem[];
  trayAccount(words: TrayWords): MenuItem[];
};

/** Nobody is signed in: meetings are recorded and written on this computer alone. */
export function withoutAccount(owner: boolean): Account {
  return {
    isOn: () => false,
    signedIn: () => false,
    isGuest: () => false,
    mayRecord: () => true,
    organisations: () => (owner ? OWNER_ORGANISATIONS : []),
    recordingWanted: () => false,
    recordingReady() {},
    silenceWords: async () => undefined,
    sendDiagnostics: () => Promise.reject(Object.assign(new Error("offline"), { status: 0 })),
    window: () => null,
    refresh() {},
    showNotice() {},
    showWindow: () => false,
    openApp: () => false,
    openLive: () => false,
    trayTop: () => [],
    trayAccount: () => [],
  };
}

/** The owner's setup has its own three, whoever is signed in. */
const OWNER_ORGANISATIONS: Organisation[] = [
  { slug: "orrin", name: "Orrin" },
  { slug: "quorvan", name: "Quorvan" },
  { slug: "personal", name: "Personal" },
];

/** Where the first-run counters keep what this installation has reached. */
export function firstRunFlags(cfg: AppConfig, saveCfg: () => void) {
  type Flag = keyof NonNullable<AppConfig["server"]["firstRun"]>;
  return {
    get: (flag: Flag) => cfg.server.firstRun?.[flag],
    set(flag: Flag): void {
      cfg.server.firstRun = { ...cfg.server.firstRun, [flag]: true };
      saveCfg();
    },
  };
}
