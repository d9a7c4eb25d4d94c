/** Time and timers, handed in so that a test can move them. */
export type Clock = {
  /** Milliseconds since the epoch. */
  now(): number;
  /**
   * Milliseconds for which the computer has been awake since some moment. For limits and lengths of time: unlike the
   * clock that people see, it is never set, and it stands still while the computer sleeps.
   */
  awake(): number;
  setTimeout(run: () => void, ms: number): Timer;
  clearTimeout(timer: Timer | undefined): void;
  setInterval(run: () => void, ms: number): Timer;
  clearInterval(timer: Timer | undefined): void;
};

export type Timer = NodeJS.Timeout | number;

/** The computer's own clock. Its timers never keep the process alive. */
export const systemClock: Clock = {
  now: () => Date.now(),
  awake: awakeTime(),
  setTimeout: (run, ms) => quiet(setTimeout(run, ms)),
  clearTimeout: (timer) => clearTimeout(timer),
  setInterval: (run, ms) => quiet(setInterval(run, ms)),
  clearInterval: (timer) => clearInterval(timer),
};

function quiet(timer: NodeJS.Timeout): NodeJS.Timeout {
  timer.unref?.();
  return timer;
}

/** Between two readings a second apart, so long a gap is no hiccup: the computer slept. */
const SLEPT_MS = 10_000;

/** On some systems every other clock goes on during sleep. */
function awakeTime(): () => number {
  let awake = 0;
  let last = performance.now();
  let isCounting = false;
  const read = () => {
    const gap = performance.now() - last;
    last += gap;
    if (gap < SLEPT_MS) awake += gap;
    return awake;
  };
  return () => {
    if (!isCounting) quiet(setInterval(read, 1000));
    isCounting = true;
    return read();
  };
}
