import type { Clock, Timer } from "../../base/clock.ts";
import type { LogEvent } from "../../base/log.ts";
import { ApiError, codeOf } from "../api/api-error.ts";
import type { CommitmentCreate, CommitmentFired, CommitmentPatch } from "../api/commitment-shapes.ts";
import { isLocal } from "./commitment.ts";
import { isUnknown } from "./failure-code.ts";
import { MAX_QUEUE } from "./ontime-file.ts";

/** A change of On Time's tasks for the server, which counts the same `opId` once, however often it comes. */
export type Write = { opId: string } & (
  | { kind: "patch"; id: string; body: CommitmentPatch }
  | { kind: "confirm"; ids: string[] }
  | { kind: "create"; id: string; body: CommitmentCreate }
  | { kind: "fired"; id: string; body: CommitmentFired }
);
/** One that the server has not taken yet. */
export type OwedWrite = Write & { at: number };

const RETRY_MS = [2000, 5000, 15_000, 30_000, 60_000, 120_000];

type OwedWritesDeps = {
  clock: Clock;
  log: LogEvent;
  send(write: OwedWrite): Promise<void>;
  /** The server said no for good. Answers whether the list must be read again to be right. */
  refused(write: OwedWrite, error: unknown): boolean;
  /** The queue has changed and must be saved. */
  save(): void;
  /** A round has brought news. */
  settled(isInDoubt: boolean): void;
};

/**
 * The owed changes, sent in order. A passing fault holds up the whole queue; changes to an item that the server
 * doesn't know yet let the others go first.
 */
export function createOwedWrites({ clock, log, send, refused, save, settled }: OwedWritesDeps) {
  let queue: OwedWrite[] = [];
  let timer: Timer | undefined;
  let failures = 0;
  let isInDoubt = false;
  let flight: Promise<boolean> | undefined;

  const isWaiting = (write: OwedWrite) => write.kind === "patch" && isLocal(write.id);
  const canSend = () => !queue.every(isWaiting);

  /** A running wait isn't cut short: a new change goes with the others when it ends. */
  function flushSoon(ms = 0): void {
    if (timer !== undefined || queue.length === 0) return;
    timer = clock.setTimeout(() => {
      timer = undefined;
      void flush();
    }, ms);
  }

  function flush(): Promise<boolean> {
    flight ??= sendAll().finally(() => {
      flight = undefined;
    });
    return flight;
  }

  /** False when a passing fault stopped it. */
  async function sendAll(): Promise<boolean> {
    let count = 0;
    while (canSend()) {
      const write = queue[0]!;
      if (isWaiting(write)) {
        queue = [...queue.slice(1), write];
        continue;
      }
      const error = await send(write).then(
        () => undefined,
        (reason: unknown) => ({ reason }),
      );
      // Signing out empties the queue, and a full one drops its oldest: then this write is nobody's any more.
      if (!queue.includes(write)) continue;
      if (error && isPassing(write, error.reason)) {
        log("ontime-queue-wait", { code: codeOf(error.reason), pending: queue.length });
        save();
        flushSoon(RETRY_MS[Math.min(failures++, RETRY_MS.length - 1)]);
        return false;
      }
      if (error && refused(write, error.reason)) isInDoubt = true;
      queue = queue.filter((other) => other !== write);
      failures = 0;
      count++;
    }
    save();
    if (count > 0) settled(isInDoubt);
    isInDoubt = false;
    return true;
  }

  return {
    flush,
    flushSoon,
    all: (): readonly OwedWrite[] => queue,
    restore(owed: OwedWrite[]): void {
      queue = owed;
    },
    add(write: Write): void {
      queue = [...queue, { ...write, at: clock.now() }].slice(-MAX_QUEUE);
    },
    /** The server has given an item its own id. */
    rename(from: string, to: string): void {
      for (const write of queue) {
        if (write.kind === "confirm") write.ids = write.ids.map((id) => (id === from ? to : id));
        else if (write.id === from) write.id = to;
      }
    },
    clear(): void {
      queue = [];
      failures = 0;
      this.stop();
    },
    /** What is left stays in the file until the next start. */
    stop(): void {
      clock.clearTimeout(timer);
      timer = undefined;
    },
  };
}

function isPassing({ kind }: OwedWrite, error: unknown): boolean {
  // A new task can't be unknown to the server: something on the way has answered in its place.
  if (kind === "create" && isUnknown(error)) return true;
  if (!(error instanceof ApiError)) return false;
  const { code, status } = error;
  return status === 0 || status === 408 || status === 429 || status >= 500 || code === "upgrade_required";
}
