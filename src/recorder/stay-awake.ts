import type { Clock, Timer } from "../base/clock.ts";

const AFTER_MS = 60_000;

/**
 * Nobody touches the keyboard in a meeting: a laptop on battery would fall asleep in the middle of it. Each recorded
 * second keeps it awake for one minute more, so that no pause and no end, however it comes, leaves it awake for good.
 */
export function createStayAwake({ clock, keepAwake }: { clock: Clock; keepAwake(on: boolean): void }) {
  let timer: Timer | undefined;
  const sleep = () => {
    clock.clearTimeout(timer);
    keepAwake(false);
  };
  return {
    tick(): void {
      clock.clearTimeout(timer);
      timer = clock.setTimeout(sleep, AFTER_MS);
      keepAwake(true);
    },
    stop: sleep,
  };
}
