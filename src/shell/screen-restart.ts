import type { Clock } from "../base/clock.ts";
import type { LogEvent } from "../base/log.ts";
import type { Desktop } from "../desktop/index.ts";

/** The answer is on its way to the page before the application goes. */
const ANSWER_MS = 300;

type ScreenRestartDeps = {
  app: Pick<Desktop["app"], "relaunch" | "exit">;
  permissions: { restartNeeded(): boolean };
  isBusy(): boolean;
  /** A planned end is no crash, and a relaunch has no farewell that could say so. */
  markClean(why: "relaunch"): unknown;
  warn: LogEvent;
  clock: Clock;
};

/** Starts the application anew, so that macOS lets it hear the computer's sound; never during a meeting. */
export function createScreenRestart({ app, permissions, isBusy, markClean, warn, clock }: ScreenRestartDeps) {
  return (): "not-needed" | "busy" | "restarting" => {
    if (!permissions.restartNeeded()) return "not-needed";
    if (isBusy()) return "busy";
    warn("app.relaunch", { why: "screen permission granted" });
    clock.setTimeout(() => {
      markClean("relaunch");
      app.relaunch();
      app.exit(0);
    }, ANSWER_MS);
    return "restarting";
  };
}
