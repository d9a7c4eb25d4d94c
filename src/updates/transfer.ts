import type { Clock } from "../base/clock.ts";
import { readBody } from "../base/read-body.ts";
import { NoAnswer, withinAwake } from "../base/within.ts";
import type { Fetch } from "../client/index.ts";

/** An update, or the look for one, ends here; the code says why. */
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
export async function transfer({ clock, limitMs, ...wanted }: Transfer): Promise<void> {
  const line = new AbortController();
  const reading = read(wanted, line.signal);
  try {
    await withinAwake(clock, reading, limitMs, "the transfer");
  } catch (failure) {
    throw failure instanceof NoAnswer ? new Refused("timeout") : failure;
  } finally {
    // After a failure nobody needs the rest of the answer, but the chunk in hand is still written whole.
    line.abort();
    await reading.catch(() => {});
  }
}

async function read(
  { fetch, address, cap, take }: Pick<Transfer, "fetch" | "address" | "cap" | "take">,
  signal: AbortSignal,
): Promise<void> {
  const { status, headers, body } = await fetch(address, {
    headers: { Accept: "*/*", "Cache-Control": "no-cache" },
    cache: "no-store",
    redirect: "error",
    signal,
  });
  if (status !== 200) throw new Refused(`http_${status}`);
  if (Number(headers.get("content-length")) > cap) throw new Refused("too_large");
  if (!body) throw new Refused("network");
  if (!(await readBody(body, cap, take))) throw new Refused("too_large");
}
