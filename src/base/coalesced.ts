import type { Clock } from "./clock.ts";

/**
 * Paces a work that many things ask for. It never runs twice at once, and never sooner than `gapMs` after its last
 * start: calls in between share one later run, with the arguments that came last. A call ends with the run
 * that it joined, and doesn't fail.
 */
export function coalesced<Args extends unknown[]>(
  clock: Clock,
  gapMs: number,
  run: (...args: Args) => Promise<unknown>,
): (...args: Args) => Promise<void> {
  let latest: Args;
  let startedAt = Number.NEGATIVE_INFINITY;
  let running: Promise<void> | undefined;
  let next: Promise<void> | undefined;

  /** Never longer than the gap: a computer's clock is sometimes set back by years. */
  const left = () => Math.min(gapMs, startedAt + gapMs - clock.now());

  function begin(): Promise<void> {
    startedAt = clock.now();
    const own = Promise.resolve()
      .then(() => run(...latest))
      .catch(() => {})
      .then(() => {
        running = undefined;
      });
    running = own;
    return own;
  }

  async function later(): Promise<void> {
    await running;
    if (left() > 0) await new Promise<void>((done) => clock.setTimeout(done, left()));
    next = undefined;
    await begin();
  }

  return (...args) => {
    latest = args;
    if (!next && !running && left() <= 0) return begin();
    next ??= later();
    return next;
  };
}
