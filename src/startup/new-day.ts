import type { Timer } from "../base/clock.ts";
import { startOfDay } from "../client/index.ts";
import type { Run } from "./run.ts";

/** What the window calls "today" is another day after midnight, and perhaps after a night's sleep. */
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
