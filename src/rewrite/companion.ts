import type { ChildProcess } from "node:child_process";
import type { CompanionGuard } from "../app/index.ts";
import type { Clock, Timer } from "../base/clock.ts";
import { onJsonLines } from "../base/json-lines.ts";
import type { LogEvent } from "../base/log.ts";
import type { Line } from "./companion-lines.ts";
import { helperIO, type OnceLine } from "./companion-requests.ts";
import { createToneFix, type ToneFixHooks } from "./controller.ts";

type CompanionDeps = {
  /** Null: this computer has no such companion. A start that the system refuses throws. */
  spawn(): ChildProcess | null;
  guard: Pick<CompanionGuard, "ok" | "fail">;
  hooks: Omit<ToneFixHooks, "io" | "clock">;
  clock: Clock;
  warn: LogEvent;
  /** What the menu says of the companion has changed. */
  onChange(): void;
};

/** The companion's name in the list of those that couldn't be started. */
export const COMPANION = "shiftkey";
const AGAIN_MS = 5000;

/**
 * Runs the keyboard companion: not started, running, or gone. It is started again after every exit, but not in this run if
 * it couldn't be started at all.
 */
export function createCompanion({ spawn, guard, hooks, clock, warn, onChange }: CompanionDeps) {
  let running: ChildProcess | null = null;
  let again: Timer | undefined;
  let isStopped = false;

  function failed(error: unknown): void {
    guard.fail(COMPANION, error);
    onChange();
  }

  function start(): void {
    if (isStopped || running) return;
    let child: ChildProcess | null;
    try {
      child = spawn();
    } catch (error) {
      failed(error);
      return;
    }
    if (!child) return;
    running = child;
    const isMine = () => running === child;
    child.on("error", (error) => {
      // A running companion that can't be ended sends an error, too: that is no failed start.
      if (!isMine() || child.pid !== undefined) return;
      running = null;
      failed(error);
    });
    child.once("spawn", () => guard.ok(COMPANION));
    child.stdin?.on("error", () => {});
    child.on("exit", () => {
      if (!isMine()) return;
      running = null;
      if (!isStopped) again = clock.setTimeout(start, AGAIN_MS);
    });
    listen(child);
  }

  /** Waiters and double taps belong to one companion: nothing that it leaves unanswered reaches the next one. */
  function listen(child: ChildProcess): void {
    let waiters: { type: string; take(line: Line): void }[] = [];
    const onceLine: OnceLine = (type, take) => {
      const waiter = { type, take };
      waiters.push(waiter);
      return () => {
        waiters = waiters.filter((other) => other !== waiter);
      };
    };
    const { onLine } = createToneFix({ ...hooks, clock, io: helperIO({ child, onceLine, clock }) });
    onJsonLines(child.stdout!, (line) => {
      // What a companion still says after it was ended may answer an earlier request.
      if (child.killed) return;
      const waiter = waiters.find(({ type }) => type === line.t);
      waiters = waiters.filter((other) => other !== waiter);
      if (waiter) waiter.take(line);
      else if (line.t === "error") warn("tonefix.helper_error", { why: line.why });
      else onLine(line);
    });
  }

  return {
    start,
    stop(): void {
      isStopped = true;
      clock.clearTimeout(again);
      running?.kill();
    },
  };
}
