import { attempt } from "../../base/attempt.ts";
import type { Clock, Timer } from "../../base/clock.ts";
import type { LogEvent } from "../../base/log.ts";
import type { Api } from "../api/api.ts";
import { ApiError, failure } from "../api/api-error.ts";
import { backoff, sleep } from "../waits.ts";
import { chunks } from "./read-chunks.ts";
import { createParser, type SseEvent } from "./sse-parser.ts";

/** After so many failures in a row a company's network probably holds event streams back. */
const FALLBACK_AFTER = 3;

/** A stream that ends after it brought news is normal: the server closes it when the token runs out. */
const RECONNECT_MS = 200;

/**
 * The server says something every 25 seconds. A line that is quiet for so long has died, as it does while a computer sleeps;
 * so has one that is never opened.
 */
const DEAD_MS = 60_000;

export type StreamDeps = { api: Pick<Api, "stream">; clock: Clock; log: LogEvent; random?: () => number };

export type StreamHandle = {
  /** Ends it for good, also while a call or a wait is pending. */
  stop(): void;
  done: Promise<void>;
  /** True from the first opening until the end. */
  readonly connected: boolean;
  /** The server refused the stream for good. */
  readonly gaveUp: boolean;
  /** Where a later watch goes on. */
  readonly lastEventId: string;
};

type KeptStream = {
  path: string;
  lastEventId?: string | undefined;
  onEvent(event: SseEvent): void;
  onOpen?: (() => void) | undefined;
  onGiveUp?: ((error: ApiError) => void) | undefined;
  /** Brings the news by an ordinary call while streams don't get through. */
  poll?: () => Promise<void>;
};

/** Holds an event stream open: it reconnects, goes on from the last event, and waits longer after each failure. */
export function keepStream({ api, clock, log, random }: StreamDeps, kept: KeptStream): StreamHandle {
  const stopped = new AbortController();
  const { signal } = stopped;
  let connected = false;
  let gaveUp = false;
  let lastEventId = kept.lastEventId ?? "";

  async function readOnce(): Promise<boolean> {
    const line = new AbortController();
    const cut = () => line.abort();
    signal.addEventListener("abort", cut, { once: true });
    let timer: Timer | undefined;
    const expectMore = () => {
      clock.clearTimeout(timer);
      timer = clock.setTimeout(cut, DEAD_MS);
    };
    let got = false;
    const parser = createParser((event) => {
      got = true;
      if (event.id) lastEventId = event.id;
      attempt(() => kept.onEvent(event));
    });
    expectMore();
    try {
      const opening = api.stream(kept.path, { lastEventId, signal: line.signal });
      const body = await untilStopped(opening, line.signal);
      connected = true;
      attempt(() => kept.onOpen?.());
      for await (const text of chunks(body, line.signal)) {
        expectMore();
        parser.push(text);
      }
    } finally {
      clock.clearTimeout(timer);
      signal.removeEventListener("abort", cut);
    }
    return got;
  }

  async function run(): Promise<void> {
    let failures = 0;
    while (!signal.aborted) {
      let got = false;
      try {
        got = await readOnce();
        if (signal.aborted) return;
        failures = got ? 0 : failures + 1;
        log("sse-ended", { got });
      } catch (error) {
        if (signal.aborted) return;
        const { code, status } = asApiError(error);
        log("sse-failed", { code, status });
        if (isRefused(code)) {
          gaveUp = true;
          return giveUp(error);
        }
        failures++;
      }
      if (failures >= FALLBACK_AFTER && kept.poll) {
        try {
          await untilStopped(kept.poll(), signal);
        } catch (error) {
          if (isHopeless(error)) return giveUp(error);
        }
      }
      await sleep(clock, got ? RECONNECT_MS : backoff(failures - 1, random && { random }), signal);
    }
  }

  function giveUp(error: unknown): void {
    attempt(() => kept.onGiveUp?.(asApiError(error)));
  }

  return {
    stop: () => stopped.abort(),
    done: run().finally(() => {
      connected = false;
    }),
    get connected() {
      return connected;
    },
    get gaveUp() {
      return gaveUp;
    },
    get lastEventId() {
      return lastEventId;
    },
  };
}

/** A call may settle late or never: a stop does not wait for it. */
export function untilStopped<Value>(work: Promise<Value>, signal: AbortSignal): Promise<Value> {
  return new Promise((resolve, reject) => {
    const stop = () => reject(failure("aborted"));
    signal.addEventListener("abort", stop, { once: true });
    if (signal.aborted) stop();
    work.then(resolve, reject).finally(() => signal.removeEventListener("abort", stop));
  });
}

/** Signed out, or the meeting is gone: asking again can't help. */
export function isHopeless(error: unknown): boolean {
  const { code } = asApiError(error);
  return code === "unauthorized" || code === "not_found";
}

function isRefused(code: string): boolean {
  return ["unauthorized", "not_found", "forbidden", "password_change_required"].includes(code);
}

/** A line that breaks while it is read fails with an error of the network's own. */
function asApiError(error: unknown): ApiError {
  return error instanceof ApiError ? error : failure("network");
}
