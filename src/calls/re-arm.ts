import type { Clock, Timer } from "../base/clock.ts";
import type { CallHelperLine } from "./protocol.ts";

export type Process = { bundle: string; input: boolean; output: boolean };

type ReArmDeps = {
  clock: Clock;
  /** The call watch's wait before it believes that an application has quit. */
  quitGraceMs: number;
  feedWatch(line: CallHelperLine): void;
  isRecording(): boolean;
  done(cycles: number): void;
};

/** So often at most the call watch is told that the application has quit. */
const REARM_MAX = 3;

/**
 * The call watch offers no call twice. When one goes on after all, it is told that the application has quit, and once
 * it believes that, hears of the application's processes anew. A real line in that time spoils the wait.
 */
export function createReArm({ clock, quitGraceMs, feedWatch, isRecording, done }: ReArmDeps) {
  const running = new Map<string, { cycles: number; dirty: boolean; timer: Timer }>();

  function begin(family: string, procs: ReadonlyMap<number, Process>): void {
    if (running.has(family)) return;
    // The line that brought the microphone back has yet to reach the call watch.
    const run = { cycles: 0, dirty: false, timer: clock.setTimeout(cycle, 0) };
    running.set(family, run);

    function cycle(): void {
      run.cycles++;
      run.dirty = false;
      const [first] = procs.values();
      feedWatch({ t: "exit", bundle: first?.bundle ?? family });
      run.timer = clock.setTimeout(settle, quitGraceMs + 1000);
    }
    function settle(): void {
      if (!isRecording()) {
        if (run.dirty && run.cycles < REARM_MAX) {
          cycle();
          return;
        }
        for (const [pid, process] of procs) feedWatch({ t: "audio", pid, ...process });
        done(run.cycles);
      }
      running.delete(family);
    }
  }

  return {
    begin,
    spoil(family: string): void {
      const run = running.get(family);
      if (run) run.dirty = true;
    },
    stop(): void {
      for (const { timer } of running.values()) clock.clearTimeout(timer);
      running.clear();
    },
  };
}
