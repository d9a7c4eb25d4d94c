import { appendFileSync, mkdirSync, renameSync, statSync } from "node:fs";
import { dirname, join } from "node:path";
import { attempt } from "../base/attempt.ts";
import { type Clock, systemClock } from "../base/clock.ts";
import type { AppLog, LogEvent, LogRecord } from "../base/log.ts";

/** The file is set aside once it has grown past this many bytes. */
export const MAX = 4 * 1024 * 1024;
/** The records kept in memory: recent events survive a rotation and a log file that can't be written. */
const RING_MAX = 500;

/** Where the log lies; a developer's run may name another file. */
export function logFile(dataDir: string, env: NodeJS.ProcessEnv): string {
  return env.QUORVEL_LOG_FILE || join(dataDir, "quorvel.log");
}

/**
 * The one log of the main process: a JSON object for each line, one backup beside the file. It never fails its
 * caller: what can't be written is still in memory.
 */
export function createAppLog({ file, clock = systemClock }: { file: string; clock?: Clock }): AppLog {
  const ring: ({ n: number } & LogRecord)[] = [];
  let written = 0;
  let size: number | undefined;

  const append = (record: LogRecord) => {
    size ??= openedSize(file);
    if (size > MAX) {
      // Counted anew even when the file stays: a backup that is held open is not tried again at every line.
      size = 0;
      attempt(() => renameSync(file, `${file}.1`));
    }
    const line = `${JSON.stringify(record)}\n`;
    appendFileSync(file, line);
    size += Buffer.byteLength(line);
  };

  const log: AppLog["log"] = (ev, fields = {}, lvl = "info") => {
    const record: LogRecord = { ts: new Date(clock.now()).toISOString(), lvl, ev, ...fields };
    attempt(() => append(record));
    ring.push({ n: ++written, ...record });
    if (ring.length > RING_MAX) ring.shift();
  };
  const warn: LogEvent = (ev, fields) => log(ev, fields, "warn");
  const error: LogEvent = (ev, fields) => log(ev, fields, "error");

  return {
    log,
    warn,
    error,
    recent: (count = RING_MAX) => {
      const last = Math.trunc(count);
      return last > 0 ? ring.slice(-last).map((record) => ({ ...record })) : [];
    },
    FILE: file,
  };
}

function openedSize(file: string): number {
  mkdirSync(dirname(file), { recursive: true });
  return statSync(file, { throwIfNoEntry: false })?.size ?? 0;
}
