import { readFileSync, rmSync, statSync } from "node:fs";
import { atomicWrite } from "../base/atomic-write.ts";
import type { Clock, Timer } from "../base/clock.ts";
import { isRecord } from "../base/is-record.ts";
import type { LogFields, LogLevel } from "../base/log.ts";
import { type DiagUploadRecord, isAnalytics, needsYes, uploadable } from "./allowed-events.ts";

const UPLOAD_MAX = 200;
/** Product analytics never push out what tells that something is broken. */
const USAGE_MAX = 120;
const BATCH = 40;
const FLUSH_MS = 30_000;
const LARGEST_FILE = 512 * 1024;

export type DiagUploadBody = { client: DiagClient; events: DiagUploadRecord[] };
type DiagClient = {
  appVersion: string;
  build: string;
  os: string;
  signature: string;
  release: boolean;
  dist: string;
};

type UploadQueueDeps = {
  clock: Clock;
  /** Sends one body; a rejection's `status` tells whether the server refused the body itself. */
  upload: ((body: DiagUploadBody) => Promise<unknown>) | undefined;
  client: () => DiagClient;
  /** Without a file the queue lives as long as the run. */
  queueFile: string | undefined;
  /** The account that the queued product analytics belong to; null while nobody is signed in. */
  ownerOf: () => string | null;
  sharesUsage: () => boolean;
  holdAnalyticsAtStart: boolean;
  onSaveFailed: () => void;
};

/**
 * The events that wait for the maker's server, in memory and in a file, so that the crash report of the last run
 * goes out in the next. The file is read before the first use of the queue, so that what an earlier run left is never
 * written over.
 */
export function createUploadQueue(deps: UploadQueueDeps) {
  const { clock, upload, queueFile, ownerOf } = deps;
  let queue: DiagUploadRecord[] = [];
  let loaded = false;
  let holdsAnalytics = deps.holdAnalyticsAtStart;
  let flight: Promise<boolean> | null = null;
  let saveFailed = false;
  let timer: Timer | undefined;

  const isRefused = (record: DiagUploadRecord) => needsYes(record) && !deps.sharesUsage();

  function load(): void {
    if (loaded) return;
    loaded = true;
    if (queueFile) queue = readQueue(queueFile, ownerOf).filter((record) => !isRefused(record));
  }

  function persist(): void {
    load();
    if (!queueFile) return;
    try {
      if (queue.length === 0) {
        rmSync(queueFile, { force: true });
        return;
      }
      const content = { owner: ownerOf(), events: queue };
      atomicWrite(queueFile, JSON.stringify(content), { temporary: `${queueFile}.tmp` });
      saveFailed = false;
    } catch {
      // Only analytics do harm in an old file: they were to leave it, or to be stamped with their account.
      const isHarmless = queue.length > 0 && !queue.some(isAnalytics);
      // The report is queued and saved, too: it must not report itself.
      if (saveFailed || isHarmless) return;
      saveFailed = true;
      deps.onSaveFailed();
    }
  }

  function enqueue(ev: string, fields: LogFields, level: LogLevel, meetingId: unknown): void {
    if (!upload) return;
    const record = uploadable({ at: new Date(clock.now()).toISOString(), ev, level, fields, meetingId });
    if (!record || isRefused(record)) return;
    load();
    queue.push(record);
    bound(queue);
    persist();
    if (level === "error") void flush();
  }

  function flush(): Promise<boolean> {
    if (!upload) return Promise.resolve(false);
    load();
    if (flight) return flight;
    if (queue.length === 0) return Promise.resolve(true);
    // Begun a turn later, so that an upload which reports an event at once finds this flight and starts no other.
    flight = Promise.resolve()
      .then(() => sendAll(upload))
      .finally(() => {
        flight = null;
        persist();
      });
    return flight;
  }

  async function sendAll(send: NonNullable<typeof upload>): Promise<boolean> {
    for (;;) {
      const waiting = holdsAnalytics ? queue.filter((record) => !isAnalytics(record)) : queue;
      const batch = waiting.slice(0, BATCH);
      if (batch.length === 0) return true;
      try {
        await send({ client: deps.client(), events: batch });
      } catch (error) {
        const { status } = isRecord(error) ? error : {};
        // A body that the server refuses for its shape or size would be refused for ever.
        if (status !== 400 && status !== 413) return false;
      }
      // By identity: the queue may have changed while the batch was on its way.
      const sent = new Set(batch);
      queue = queue.filter((record) => !sent.has(record));
    }
  }

  function dropWhere(isUnwanted: (record: DiagUploadRecord) => boolean): number {
    load();
    const kept = queue.filter((record) => !isUnwanted(record));
    const dropped = queue.length - kept.length;
    queue = kept;
    if (dropped > 0) persist();
    return dropped;
  }

  return {
    load,
    enqueue,
    flush,
    dropWhere,
    persist,
    /** While on, product analytics wait: whose they are is not known yet. */
    holdAnalytics(on: boolean): void {
      holdsAnalytics = on;
    },
    startUploader(): void {
      if (upload) timer ??= clock.setInterval(() => void flush(), FLUSH_MS);
    },
    stopUploader(): void {
      clock.clearInterval(timer);
      timer = undefined;
    },
  };
}

/** Makes room in place: first screens and taps, then other usage, and only then what tells that something is broken. */
function bound(queue: DiagUploadRecord[]): void {
  const dropOldestAnalytics = (): boolean => {
    const tap = queue.findIndex((record) => record.ev.startsWith("ui."));
    const oldest = tap >= 0 ? tap : queue.findIndex(isAnalytics);
    if (oldest >= 0) queue.splice(oldest, 1);
    return oldest >= 0;
  };
  while (queue.filter(isAnalytics).length > USAGE_MAX) dropOldestAnalytics();
  while (queue.length > UPLOAD_MAX) if (!dropOldestAnalytics()) queue.shift();
}

/** What an earlier run left, by today's rules. Another account's product analytics are never taken over. */
function readQueue(file: string, ownerOf: () => string | null): DiagUploadRecord[] {
  try {
    const stat = statSync(file);
    if (!stat.isFile() || stat.size > LARGEST_FILE) return [];
    const content: unknown = JSON.parse(readFileSync(file, "utf8"));
    // An older version wrote the bare list, without an owner.
    const stamped = isRecord(content) ? content : null;
    const events = stamped ? stamped.events : content;
    if (!Array.isArray(events)) return [];
    const isOurs = stamped?.owner === ownerOf();
    return events
      .slice(-UPLOAD_MAX)
      .flatMap((event) => (typeof event?.at === "string" && uploadable(event)) || [])
      .filter((record) => isOurs || !isAnalytics(record));
  } catch {
    return [];
  }
}
