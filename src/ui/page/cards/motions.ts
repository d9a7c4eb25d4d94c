import type { Clock } from "../../../base/clock.ts";

/** How much longer than announced a motion may last. */
const MARGIN_MS = 80;

/**
 * Counts the cards on their way off, or back to rest: until none is, the page isn't drawn anew. A motion in a hidden window
 * never reports its end: each is ended by itself when its time is over.
 */
export function createMotions({ clock, ended }: { clock: Clock; ended(): void }) {
  let running = 0;
  return {
    running: () => running > 0,
    move(ms: number, run: (end: () => void) => void): void {
      let isOver = false;
      running++;
      const end = () => {
        if (isOver) return;
        isOver = true;
        running--;
        clock.clearTimeout(late);
        ended();
      };
      const late = clock.setTimeout(end, ms + MARGIN_MS);
      run(end);
    },
  };
}

export type Move = ReturnType<typeof createMotions>["move"];
