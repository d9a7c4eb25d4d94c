import type { ServerResponse } from "node:http";
import type { Clock } from "../../src/base/clock.ts";

/** How a route misbehaves. */
export type Trouble = {
  /** Waits so long before anything else. */
  delayMs?: number;
  /** Waits for this, too: an answer that comes when a test says so. */
  until?: Promise<void>;
  /** The answer is on its way for so long, and by then perhaps no longer true. */
  lateMs?: number;
  /** Answers this error in place of doing the work. */
  status?: number;
  code?: string;
  /** Breaks the connection: before the work, once it is done, or in the middle of the answer's body. */
  cut?: "before" | "after" | "half";
  /** Something in front of the server answers in its place. */
  instead?: (response: ServerResponse) => void;
  /** Only so many times. */
  times?: number;
  /** Only each so manieth request, as 3 for a third of them. */
  every?: number;
};

type Standing = Trouble & { route: string; seen: number; left: number };

export type Troubles = ReturnType<typeof createTroubles>;

/** Knows which request meets which trouble. */
export function createTroubles(clock: Clock) {
  let standing: Standing[] = [];
  const wait = async (ms = 0): Promise<void> => {
    if (ms > 0) await new Promise<void>((done) => clock.setTimeout(done, ms));
  };
  return {
    wait,
    /** `route` is as the route table writes it, or "*" for all. Answers how to end it. */
    add(route: string, trouble: Trouble): () => void {
      const one = { ...trouble, route, seen: 0, left: trouble.times ?? Number.POSITIVE_INFINITY };
      standing.push(one);
      return () => {
        standing = standing.filter((other) => other !== one);
      };
    },
    /** The trouble of this request, after its delay. */
    async meet(route: string): Promise<Trouble> {
      const trouble = standing.find((one) => {
        if (one.left === 0 || (one.route !== route && one.route !== "*")) return false;
        one.seen++;
        return one.seen % (one.every ?? 1) === 0;
      });
      if (!trouble) return {};
      trouble.left--;
      await wait(trouble.delayMs);
      await trouble.until;
      return trouble;
    },
  };
}
