import { setTimeout as forMs } from "node:timers/promises";
import type { AppEvents } from "./desktop.ts";
import type { DesktopWindow } from "./window.ts";

type QuittingDeps = {
  emit<K extends keyof AppEvents>(event: K, ...args: AppEvents[K]): void;
  windows(): Iterable<Pick<DesktopWindow, "destroy">>;
  /** Ends the process, now that the application has said farewell and its windows are gone. */
  end(): void;
  lastWorkMs?: number;
};

/**
 * How the application ends in every host: it has three seconds for its last work, says farewell, and its windows go
 * without being asked, since one that refuses to close would keep everything running.
 */
export function createQuitting({ emit, windows, end, lastWorkMs = 3000 }: QuittingDeps) {
  let begun = false;

  function leave(): void {
    try {
      emit("about to quit");
    } finally {
      for (const window of [...windows()]) window.destroy();
      end();
    }
  }

  return {
    /** From then on no window is asked whether it may close. */
    hasBegun: () => begun,
    /** The application ends in another way: nothing more is asked of it. */
    skip: () => void (begun = true),
    quit(): void {
      if (begun) return;
      begun = true;
      const works: Promise<unknown>[] = [];
      emit("asked to quit", (work) => works.push(work));
      if (works.length === 0) leave();
      else void Promise.race([Promise.allSettled(works), forMs(lastWorkMs)]).then(leave);
    },
  };
}
