import { appendFileSync, mkdirSync, renameSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "../base/attempt.ts";

/** One decision of call detection: its kind, a line of English, and what the kind adds. */
export type DetectLogEntry = { ev: string; msg: string } & Record<string, unknown>;
export type WriteDetectLog = (entry: DetectLogEntry) => void;

type DetectLogOptions = {
  dir: string;
  now(): number;
  maxBytes?: number;
  /** How many files there are at most, the current one included. */
  keep?: number;
};

/**
 * Call detection's own log, by which its owner sees why a call was or wasn't recorded. What can't be written is lost
 * without a word: detection never depends on its log.
 */
export function createDetectLog({ dir, now, maxBytes = 1024 * 1024, keep = 5 }: DetectLogOptions) {
  const file = join(dir, "call-detect.log");
  let size: number | undefined;

  function rotate(): void {
    // If the file was deleted or is locked, the next line reads its size again.
    size = undefined;
    for (let n = keep - 1; n >= 1; n--) attempt(() => renameSync(`${file}.${n}`, `${file}.${n + 1}`));
    renameSync(file, `${file}.1`);
    attempt(() => rmSync(`${file}.${keep}`, { force: true }));
    size = 0;
  }

  return {
    file,
    write(entry: DetectLogEntry): void {
      attempt(() => {
        mkdirSync(dir, { recursive: true });
        size ??= statSync(file, { throwIfNoEntry: false })?.size ?? 0;
        const line = `${JSON.stringify({ ts: new Date(now()).toISOString(), ...entry })}\n`;
        const bytes = Buffer.byteLength(line);
        if (size > 0 && size + bytes > maxBytes) rotate();
        appendFileSync(file, line);
        size += bytes;
      });
    },
  };
}
