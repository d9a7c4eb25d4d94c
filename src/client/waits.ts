import type { Clock } from "../base/clock.ts";

type Backoff = { base?: number; cap?: number; random?: () => number };

/** The wait after n + 1 failures in a row, in milliseconds: doubling, and spread so that clients don't come together. */
export function backoff(
  n: number,
  { base = 1000, cap = 30_000, random = Math.random }: Backoff = {},
): number {
  return Math.min(cap, base * 2 ** n) * (0.75 + random() / 4);
}

/** Waits; answers false as soon as the signal says stop. */
export function sleep(clock: Clock, ms: number, signal: AbortSignal): Promise<boolean> {
  return new Promise((resolve) => {
    if (signal.aborted) return resolve(false);
    const end = (ranOut: boolean) => {
      clock.clearTimeout(timer);
      signal.removeEventListener("abort", stop);
      resolve(ranOut);
    };
    const stop = () => end(false);
    const timer = clock.setTimeout(() => end(true), ms);
    signal.addEventListener("abort", stop, { once: true });
  });
}
