import { closeSync, fstatSync, mkdirSync, openSync, readdirSync, readSync, rmSync } from "node:fs";
import { join } from "node:path";
import { atomicWrite } from "../base/atomic-write.ts";
import type { AppLog, LogFields, LogLevel } from "../base/log.ts";
import { type ExportRecord, exportable } from "./allowed-events.ts";
import type { AppEnv, PermissionPair } from "./environment.ts";
import { homeFolders, scrub } from "./scrub.ts";

const EXPORTED_EVENTS = 1500;
const READ_BYTES = 1024 * 1024;
const KEPT_FILES = 10;

/** The file that "Export Diagnostics" in the tray's menu makes: a person can send it to support. */
type DiagExport = {
  format: "quorvel-diagnostics";
  formatVersion: 1;
  createdAt: string;
  env: AppEnv;
  perm: PermissionPair;
  note: string;
  summary: { events: number; errors: number; warns: number; counts: Record<string, number> };
  events: ExportRecord[];
};

type DiagExporterDeps = {
  log: Pick<AppLog, "FILE" | "recent" | "warn">;
  now: () => number;
  env: () => AppEnv;
  perm: () => PermissionPair;
  emit: (ev: string, fields: LogFields) => void;
};

export function createDiagExporter({ log, now, env, perm, emit }: DiagExporterDeps) {
  function snapshot(): DiagExport {
    const fromFile = readLogEnd(log.FILE);
    // Right after a rotation, or with an unreadable file, the run's own memory still knows what happened.
    const records = fromFile.length > 0 ? fromFile : log.recent();
    const homes = homeFolders();
    const events = records
      .map((record) => exportable(record, homes))
      .filter((event) => event !== null)
      .slice(-EXPORTED_EVENTS);
    const at = (level: LogLevel) => events.filter((event) => event.lvl === level).length;
    const counts = new Map<string, number>();
    for (const { ev } of events) counts.set(ev, (counts.get(ev) ?? 0) + 1);
    return {
      format: "quorvel-diagnostics",
      formatVersion: 1,
      createdAt: new Date(now()).toISOString(),
      env: env(),
      perm: perm(),
      note: "Technical events only: no audio, no meeting text, no titles, no names, no e-mail addresses.",
      summary: {
        events: events.length,
        errors: at("error"),
        warns: at("warn"),
        counts: Object.fromEntries(counts),
      },
      events,
    };
  }

  /** Writes the file and answers its path; null when it could not be written. */
  function exportFile(folder: string): string | null {
    try {
      mkdirSync(folder, { recursive: true });
      const file = join(folder, `Quorvel-Diagnostics-${stampOf(new Date(now()))}.json`);
      const content = snapshot();
      atomicWrite(file, JSON.stringify(content, null, 1));
      prune(folder);
      emit("diag.exported", { events: content.summary.events });
      return file;
    } catch (error) {
      log.warn("diag.export_failed", { message: scrub((error as Error).message, 80) });
      return null;
    }
  }

  return { snapshot, exportFile };
}

/** The last records of the log file, without the line that the cut went through. */
function readLogEnd(file: string): unknown[] {
  let text: string;
  let isCut: boolean;
  try {
    const fd = openSync(file, "r");
    try {
      const { size } = fstatSync(fd);
      isCut = size > READ_BYTES;
      const end = Buffer.alloc(Math.min(size, READ_BYTES));
      const length = readSync(fd, end, 0, end.length, size - end.length);
      text = end.toString("utf8", 0, length);
    } finally {
      closeSync(fd);
    }
  } catch {
    return [];
  }
  return text
    .split("\n")
    .slice(isCut ? 1 : 0)
    .flatMap((line) => {
      try {
        const record: unknown = JSON.parse(line);
        return record ? [record] : [];
      } catch {
        return [];
      }
    });
}

/** Local time as 20261103-090000: names sort in the order of their making. */
function stampOf(time: Date): string {
  const two = (n: number) => String(n).padStart(2, "0");
  const day = `${time.getFullYear()}${two(time.getMonth() + 1)}${two(time.getDate())}`;
  return `${day}-${two(time.getHours())}${two(time.getMinutes())}${two(time.getSeconds())}`;
}

function prune(folder: string): void {
  try {
    const ours = readdirSync(folder)
      .filter((name) => /^Quorvel-Diagnostics-\d{8}-\d{6}\.json$/.test(name))
      .sort();
    for (const name of ours.slice(0, -KEPT_FILES)) rmSync(join(folder, name));
  } catch {
    // Old files that stay are no reason to fail the new one.
  }
}
