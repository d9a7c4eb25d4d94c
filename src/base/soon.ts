import type { Clock, Timer } from "./clock.ts";

/** One run for a burst of calls, so long after the first of them. */
export function soon(clock: Clock, ms: number, run: () => void) {
  let timer: Timer | undefined;
  return {
    call(): void {
      timer ??= clock.setTimeout(() => {
        timer = undefined;
        run();
      }, ms);
    },
    stop: (): void => clock.clearTimeout(timer),
  };
}
