import { type Clock, systemClock } from "../base/clock.ts";
import { errorCodeOf, faultOf } from "../base/error-message.ts";
import type { AppLog } from "../base/log.ts";

type HelperFailure = { helper: string; code: string; message: string; at: number };

export type CompanionGuard = ReturnType<typeof createCompanionGuard>;

/**
 * Keeps the application running when a companion (the small programs that hear the keyboard and the calls) or the start of
 * a capability fails, and remembers what failed, so that the tray's menu can say so. Some starts are refused at once;
 * others fail later, by an error event of the process: those are reported with `fail`, and `ok` forgets them once the
 * process runs.
 */
export function createCompanionGuard({
  log,
  clock = systemClock,
}: {
  log: Pick<AppLog, "log" | "error">;
  clock?: Clock;
}) {
  const failures = new Map<string, HelperFailure>();

  function fail(helper: string, error: unknown): HelperFailure {
    const failure = { helper, code: errorCodeOf(error), message: faultOf(error, 160), at: clock.now() };
    failures.set(helper, failure);
    log.error("helper.start_failed", failure);
    return failure;
  }

  /** Answers what `run` answers, or nothing when it failed: also later, when it answers a promise. */
  function start<T>(helper: string, run: () => Promise<T>): Promise<T | undefined>;
  function start<T>(helper: string, run: () => T): T | undefined;
  function start(helper: string, run: () => unknown): unknown {
    const failed = (error: unknown) => {
      fail(helper, error);
      return undefined;
    };
    try {
      const result = run();
      return result instanceof Promise ? result.catch(failed) : result;
    } catch (error) {
      return failed(error);
    }
  }

  return {
    start,
    fail,
    ok(helper: string) {
      if (failures.delete(helper)) log.log("helper.started_again", { helper });
    },
    unavailable: (helper: string) => failures.get(helper),
    list: () => [...failures.keys()],
  };
}
