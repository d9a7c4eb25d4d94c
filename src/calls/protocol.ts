import type { CalendarEvent } from "../record/index.ts";

/**
 * What the call-detection companion says and hears: one JSON object a line, on its standard output and input. Its
 * only argument is the file of the call rules. Beyond the lines themselves, it keeps to this:
 *
 * - It writes a line every few seconds, also when nothing changes: after 15 s of silence it is replaced, and after
 *   the fourth time within five minutes detection ends.
 * - It ends when its input ends: the application is gone then, however that happened.
 * - `bundle` is what the rules' `match` holds: a bundle id on macOS, a program's file name on Windows.
 * - It lists minimised, hidden and covered windows with their titles: a window that it leaves out is closed.
 * - It lists titles in a steady order: of several that look like a call's, the first one is taken for a new call.
 */
export type CallHelperLine =
  /** The companion has started; what the one before it said no longer counts. */
  | { t: "hello"; mode?: HelperMode; perms?: Partial<HelperPermissions> }
  | { t: "mode"; mode: HelperMode }
  /** A process now holds the microphone, the speaker, both or neither. `DEFAULT_INPUT` stands for the device itself. */
  | { t: "audio"; bundle: string; pid?: number; input: boolean; output?: boolean }
  /** Some application uses the input device; the companion can't tell which. */
  | { t: "device"; input: boolean }
  /** A process has ended; with `bundle` alone, all of that application's. */
  | { t: "proc"; state: string; pid?: number; bundle?: string }
  | { t: "exit"; pid?: number; bundle?: string }
  /** The windows of a process, or with `bundle` alone of an application. `title: null` says that there is none. */
  | {
      t: "win";
      bundle?: string;
      pid?: number;
      titles?: string[];
      title?: string | null;
      state?: "ok" | "none" | "unreadable";
    }
  | { t: "cal"; req?: number; state: "ok" | "denied" | "error"; events?: CalendarEvent[] }
  | ({ t: "perm" } & Partial<HelperPermissions>)
  /** Nothing has changed. */
  | { t: "alive" };

/** "degraded": it can only say that the input device is in use, not by whom. */
type HelperMode = "full" | "degraded";
export type HelperPermissions = { screen: boolean; calendar: string };

export const DEFAULT_INPUT = "*default-input*";

export type CallHelperCommand =
  /** Asks for an "audio" line of every live process of the applications in the rules. */
  | { cmd: "snapshot" }
  /** Asks for the windows of the application with this `id` in the rules. */
  | { cmd: "titles"; req: number; bundle: string; pids: number[] }
  /** Asks for the titles of all these applications. */
  | { cmd: "titles"; req: number; bundles: string[]; pids: [] }
  | { cmd: "calendar"; req: number; from: number; to: number }
  | { cmd: "quit" };

/** A running companion. Neither of the two ever throws. */
export type HelperHandle = { send(command: CallHelperCommand): void; kill(): void };
