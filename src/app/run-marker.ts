import { atomicWrite } from "../base/atomic-write.ts";
import { type Clock, systemClock } from "../base/clock.ts";
import { isRecord } from "../base/is-record.ts";
import { readJson } from "../base/read-json.ts";
import { token } from "../base/token.ts";

/**
 * A small file that says "running" while the application runs and "stopped" once it ended in an orderly way: a launch
 * that finds "running" knows that the last run crashed. Only codes and numbers are kept and reported.
 */
type Marker = Record<string, unknown>;

type RunStateDeps = {
  /** Absent: nothing is written. */
  file?: string;
  version: string;
  /** The fingerprint of the running code; empty until it is known. */
  build: () => string;
  clock?: Clock;
};

export function createRunState({ file, version, build, clock = systemClock }: RunStateDeps) {
  let running: Marker | undefined;

  function read(): Marker | null {
    const marker = file ? readJson(file) : undefined;
    return isRecord(marker) ? marker : null;
  }

  function write(marker: Marker): boolean {
    if (!file) return false;
    try {
      atomicWrite(file, JSON.stringify(marker));
      return true;
    } catch {
      return false;
    }
  }

  return {
    read,
    active: () => running !== undefined,
    /** Marks this run and answers the last run's marker. */
    launch(): Marker | null {
      const last = read();
      running = {
        state: "running",
        at: clock.now(),
        version: token(version, 32),
        build: token(build(), 24),
        recording: false,
      };
      write(running);
      return last;
    },
    setRecording(recording: boolean) {
      if (!running || running.recording === recording) return;
      running = { ...running, recording, build: running.build || token(build(), 24) };
      write(running);
    },
    /** Every planned end calls this first; answers whether the end was written. */
    clean(why?: string): boolean {
      if (!running) return false;
      running = undefined;
      return write({
        state: "stopped",
        why: token(why, 24) || "quit",
        at: clock.now(),
        version: token(version, 32),
      });
    },
  };
}

/** What to report of the last run, by its marker: null, unless that run crashed. */
export function crashReport(last: Marker | null, now = Date.now()): Record<string, unknown> | null {
  if (last?.state !== "running") return null;
  const { version, build, recording, at } = last;
  return {
    kind: "main",
    code: "unclean_exit",
    ...(version ? { version: token(version, 32) } : {}),
    ...(build ? { build: token(build, 24) } : {}),
    recording: recording === true,
    ...(typeof at === "number" && at > 0 ? { upSecs: Math.max(0, Math.floor((now - at) / 1000)) } : {}),
  };
}

/** Ends that are faults; a process that ended by itself or was killed on purpose is none. */
const CRASHES = ["crashed", "oom", "abnormal-exit", "launch-failed", "integrity-failure", "memory-eviction"];

/** What to report of a page's or companion's process that went away while the application runs. */
export function rendererReport(
  kind: string,
  { reason, exitCode }: { reason: string; exitCode?: number },
): Record<string, unknown> | null {
  if (!CRASHES.includes(reason)) return null;
  return {
    kind: token(kind, 16) || "renderer",
    code: token(reason, 24),
    ...(typeof exitCode === "number" ? { status: exitCode } : {}),
  };
}
