import type { Clock } from "./clock.ts";

/** No answer came in time, or whatever should give it has gone. An answer that tells of an error is an answer. */
export class NoAnswer extends Error {}

/**
 * Waits for a work at most so long, then fails with what was awaited followed by " timed out". The work is
 * abandoned, not cancelled: it goes on, and nobody hears how it ended.
 */
export function within<T>(clock: Clock, work: Promise<T>, ms: number, what: string): Promise<T> {
  return new Promise<T>((resolve, reject) => {
    const timer = clock.setTimeout(() => reject(new NoAnswer(`${what} timed out`)), ms);
    work.then(resolve, reject).finally(() => clock.clearTimeout(timer));
  });
}

/** Waits as `within` does, but counts only the time in which the computer is awake: while it sleeps, nothing can answer. */
export async function withinAwake<T>(clock: Clock, work: Promise<T>, ms: number, what: string): Promise<T> {
  const end = clock.awake() + ms;
  for (;;)
    try {
      return await within(clock, work, end - clock.awake(), what);
    } catch (error) {
      if (!(error instanceof NoAnswer) || clock.awake() >= end) throw error;
    }
}
