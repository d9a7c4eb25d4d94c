import type { Timer } from "../base/clock.ts";
import { startOfDay } from "../client/index.ts";
import type { Run } from "./run.ts";

/** Draws the window anew after midnight and after a sleep: what it called "today" is yesterday by then. */
export function addNewDay({ clock, desktop, account }: Run) {
  let midnight: Timer | undefined;
  function start(): void {
    account.refresh();
    clock.clearTimeout(midnight);
    const now = clock.now();
    midnight = clock.setTimeout(start, startOfDay(now, 1) - now);
  }
  desktop.app.on("resume", start);
  return { start, stop: () => clock.clearTimeout(midnight) };
}
