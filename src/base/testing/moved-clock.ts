import type { Clock, Timer } from "../clock.ts";

type Entry = { id: number; at: number; run: () => void; every?: number };

/** A clock that stands still until a test moves it. `advance` runs due timers in order and lets promises settle. */
export function movedClock(start = Date.UTC(2026, 10, 3, 9, 0, 0)): Clock & {
  advance(ms: number): Promise<void>;
  sleep(ms: number): void;
  set(byMs: number): void;
} {
  let now = start;
  let slept = 0;
  /** How far somebody has set the clock forward. */
  let ahead = 0;
  let next = 1;
  const entries = new Map<number, Entry>();
  const add = (run: () => void, ms: number, every?: number): Timer => {
    const id = next++;
    entries.set(id, { id, at: now + Math.max(0, ms), run, ...(every === undefined ? {} : { every }) });
    return id;
  };
  const remove = (timer: Timer | undefined) => {
    if (typeof timer === "number") entries.delete(timer);
  };
  return {
    now: () => now + ahead,
    awake: () => now - start - slept,
    setTimeout: (run, ms) => add(run, ms),
    clearTimeout: remove,
    setInterval: (run, ms) => add(run, ms, Math.max(1, ms)),
    clearInterval: remove,
    async advance(ms) {
      const end = now + ms;
      await settle();
      for (;;) {
        const due = [...entries.values()]
          .filter((e) => e.at <= end)
          .sort((a, b) => a.at - b.at || a.id - b.id)[0];
        if (!due) break;
        now = Math.max(now, due.at);
        if (due.every === undefined) entries.delete(due.id);
        else due.at = now + due.every;
        due.run();
        await settle();
      }
      now = end;
      await settle();
    },
    /** The computer sleeps: what was due meanwhile runs late, with the next `advance`. */
    sleep(ms) {
      now += ms;
      slept += ms;
    },
    /** Somebody sets the clock, back with a negative time; timers don't care. */
    set(byMs) {
      ahead += byMs;
    },
  };
}

/** Lets everything that already can go on, go on: several turns, since promises hang on promises. */
export async function settle(turns = 5): Promise<void> {
  for (let i = 0; i < turns; i++) await new Promise<void>((done) => setImmediate(done));
}

export const seconds = (n: number) => n * 1000;
export const minutes = (n: number) => n * 60_000;
