import type { Clock } from "../src/base/clock.ts";
import { movedClock } from "../src/base/testing/moved-clock.ts";

const TEN_TIMES = 10;
/** While this process waits for a busy computer, so do the others. */
const STEP_MS = 20;

/** A clock that goes like the real one and can hurry, but never so fast that real processes could not follow. */
export function hurryingClock(): Clock & { hurry(ms: number): Promise<void>; stop(): void } {
  const clock = movedClock(Date.now());
  let speed = 1;
  let last = Date.now();
  let stopped = false;
  const go = async () => {
    if (stopped) return;
    const now = Date.now();
    const passed = speed === 1 ? now - last : speed * Math.min(now - last, STEP_MS);
    last = now;
    await clock.advance(passed);
    setTimeout(go, 5).unref();
  };
  void go();
  return {
    ...clock,
    stop() {
      stopped = true;
    },
    async hurry(ms) {
      const end = clock.now() + ms;
      speed = TEN_TIMES;
      while (clock.now() < end) await new Promise((done) => setTimeout(done, 5));
      speed = 1;
    },
  };
}
