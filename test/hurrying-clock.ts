import type { Clock } from "../src/base/clock.ts";
import { movedClock } from "../src/base/testing/moved-clock.ts";

const TEN_TIMES = 10;

/** A clock that goes like the real one and can hurry, but never so fast that real processes could not follow. */
export function hurryingClock(): Clock & { hurry(ms: number): Promise<void> } {
  const clock = movedClock(Date.now());
  let speed = 1;
  let last = Date.now();
  const go = async () => {
    const now = Date.now();
    const passed = (now - last) * speed;
    last = now;
    await clock.advance(passed);
    setTimeout(go, 5).unref();
  };
  void go();
  return {
    ...clock,
    async hurry(ms) {
      const end = clock.now() + ms;
      speed = TEN_TIMES;
      while (clock.now() < end) await new Promise((done) => setTimeout(done, 5));
      speed = 1;
    },
  };
}
