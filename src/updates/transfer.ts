import type { Clock } from "../base/clock.ts";
import { readBody } from "../base/read-body.ts";
import type { Fetch } from "../client/index.ts";

/** An update ends here; the code tells the log and the card why. */
export class Refused extends Error {
  constructor(readonly code: string) {
    super(code);
  }
}

type Transfer = {
  fetch: Fetch;
  clock: Clock;
  address: string;
  /** For the answer and its whole body. */
  limitMs: number;
  cap: number;
  take(chunk: Uint8Array, total: number): unknown;
};

/** Reads one address whole, or fails. A redirect fails: it could lead to any host. */
export async function transfer({ fetch, clock, address, limitMs, cap, take }: Transfer): Promise<void> {
  const line = new AbortController();
  const timer = clock.setTimeout(() => line.abort(), limitMs);
  try {
    const response = await fetch(address, {
      headers: { Accept: "*/*", "Cache-Control": "no-cache" },
      cache: "no-store",
      redirect: "error",
      signal: line.signal,
    });
    const { status, headers, body } = response;
    if (status !== 200) throw new Refused(`http_${status}`);
    if (Number(headers.get("content-length")) > cap) throw new Refused("too_large");
    if (!body) throw new Refused("network");
    const deadline = clock.now() + limitMs;
    const isWithin = await readBody(body, cap, (chunk, total) => {
      // A computer that slept wakes with its timers late.
      if (clock.now() > deadline) throw new Refused("timeout");
      return take(chunk, total);
    });
    if (!isWithin) throw new Refused("too_large");
  } catch (failure) {
    // Whatever the server still sends is for nobody.
    line.abort();
    throw failure;
  } finally {
    clock.clearTimeout(timer);
  }
}
