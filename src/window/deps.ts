import type { ServerMode } from "../account/index.ts";
import type { createFirstRun } from "../app/index.ts";
import type { Clock } from "../base/clock.ts";
import type { LogEvent } from "../base/log.ts";
import type { Client } from "../client/index.ts";
import type { EmitDiag } from "../diagnostics/index.ts";
import type { Meetings, Recovery } from "../meetings/index.ts";
import type { EngineStatus } from "../platform/index.ts";
import type { MeetingRecord } from "../record/index.ts";
import type { EndPress, SilenceView } from "../recorder/index.ts";
import type { Permissions } from "../shell/index.ts";
import type { LanguageChoice, LanguageView, MeetingView, UiState, UpdateView } from "../ui/index.ts";
import type { Language } from "../words/language.ts";

/** Everything that the window asks of the rest of the application. What is optional may not exist in this version. */
export type WindowDeps = {
  client: Client;
  store: Meetings;
  clock: Clock;
  log: LogEvent;
  /** Records a diagnostics event: codes and counts, never a person's words. */
  report: EmitDiag;
  /** The language of everything shown now. */
  lang(): Language;
  /** The operating system, as Node.js names it. */
  platformId: string;
  /** Where the window keeps its own files. */
  folder: string;
  /** Hands the page all that it shows. */
  send(state: UiState): void;
  /** The person can see the window. */
  isShown(): boolean;
  /** The page holds words that were begun and not sent. */
  isTyping(): boolean;

  account: Pick<ServerMode, "signIn" | "signOut" | "isSignedOut" | "shownMe" | "leave">;
  recording: RecordingDeps;
  recovery: Recovery;
  permissions: Pick<Permissions, "snapshot" | "request" | "requestKind" | "status">;
  /** Starts the application anew, so that a new permission counts. */
  restart(): "not-needed" | "busy" | "restarting";
  engine: { status(): EngineStatus; start(): unknown };
  /** Changes the language everywhere at once; answers whether it changed. */
  language: { view(): LanguageView; set(choice: LanguageChoice): boolean };
  /** Who has confirmed on this computer what people must know before they record others. */
  recordingNotice: { wasRead(userId: string): boolean; read(userId: string, at: string): void };
  firstRun: Pick<ReturnType<typeof createFirstRun>, "homeShown">;

  copyText(text: string): Promise<void>;
  /** Opens one of the maker's pages, or a mail draft. */
  openAddress(address: string): Promise<void>;
  /** Opens the transcript of a meeting that is kept here. */
  openTranscript(id: string): Promise<unknown>;
  trash(path: string): Promise<void>;
  /** Somebody shared a meeting with the account. */
  sharedNote(share: { id: string; name: string }): void;
  /** The account's other devices have changed something. */
  onAccountChange(): void;

  /** For developers: a packaged application can't do without the maker's server. */
  turnOffServer?(): void;
  /** Saves minutes through a dialog. */
  exportMinutes?(wanted: MinutesExport): Promise<{ saved: string } | { cancelled: true }>;
  update?: { view(): UpdateView | null; apply(): Promise<unknown>; later(): void };
  analytics?: { isOn(): boolean; setOn(on: boolean): Promise<unknown> };
  /** Keeps the person's writing style for rewrites on this computer. */
  keepTone?(tone: string): void;
  /** Sends the diagnostics of an account that is about to be deleted; false when they could not be sent. */
  flushDiagnostics?(): Promise<boolean>;
  reminders?: {
    /** "denied": the system shows no notifications. */
    notifications(): "denied" | null;
    /** A task with a time was added here. */
    createdHere(id: string): void;
  };
};

export type RecordingDeps = {
  start(): Promise<unknown>;
  /** Answers "too_short" when the recording was deleted, and false when there was none. */
  stop(press?: EndPress): boolean | "too_short";
  /** Holds the sound back while End can be taken back. */
  hold(): Promise<unknown>;
  release(): Promise<unknown>;
  /** Stops, and keeps nothing. */
  discard(): boolean;
  /** How long End can be taken back; 0: not at all. */
  undoMs: number;
  pauser: {
    pause(reason: "manual"): Promise<boolean>;
    resume(reason: "manual"): Promise<boolean>;
    keepPaused(): boolean;
  };
  silence: {
    view(id: string): SilenceView | undefined;
    keep(): boolean;
    end(): boolean;
    /** For trying it out; absent in a release. */
    simulate?(): boolean;
  };
  microphone: {
    view(meeting: MeetingRecord): { at: number; time: string } | undefined;
    retryNow(): Promise<boolean>;
  };
};

export type MinutesExport = { kind: "md" | "pdf"; meeting: MeetingView; lang: Language };
