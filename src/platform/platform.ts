import type { ChildProcess } from "node:child_process";
import type { Icon, Tray } from "../desktop/index.ts";

/** What differs between operating systems. Every other room asks it instead of testing the system itself. */
export type Platform = {
  id: PlatformId;
  /** Settles the environment; runs before any other module reads it. */
  init(): void;
  home(): string;
  dataDir(): string;
  /** Where the speech package is downloaded to. */
  engineDir(): string;
  meetingsDirDefault(): string;
  /** Google Chrome's "Local State" file, never a profile's own files. */
  chromeLocalState(): string;
  logDir(appName: string): string;
  callRulesFile(): string;
  /** The name of the application in front, or the empty text. Never fails. */
  frontApp(): Promise<string>;
  /** Plays the sound of a rewrite: "start", "done" or "fail". */
  cue(kind: string): void;
  /** Null: this computer has no such companion. A start that the system refuses throws. */
  spawnShiftHelper(cfg?: CompanionSwitches): ChildProcess | null;
  spawnCallHelper(rulesFile: string, cfg?: CompanionSwitches): ChildProcess | null;
  /** A child that ends with this application, and whose program ends when the child is killed. */
  guardedSpawn(command: string, args: readonly (string | number)[]): ChildProcess;
  whisper(): EnginePaths;
  /** Null: none is installed, and the caller may look for one of its own. */
  ffmpeg(): string | null;
  tray: TrayDress;
  /** The process is the packaged desktop shell. */
  packaged(): boolean;
  /** The packaged shell runs its code from inside the application archive: no developer switch counts. */
  release(): boolean;
};

export type PlatformId = "darwin" | "win32" | "linux";

/** The part of the settings that the companion starts read. */
type CompanionSwitches = { win?: { shiftHelper?: unknown; callDetect?: unknown } };

/** The speech engine's files. A path may name a file that is still to be downloaded. */
export type EnginePaths = { bin: string; model: string; vad: string };

/** The tray icon's look: an image, and a text beside it (macOS) or over it (Windows). */
export type TrayDress = {
  icon(): Icon;
  setTitle(tray: Pick<Tray, "setTitle" | "setTooltip">, text: string): void;
};
