import type { AppLog, LogFields, LogLevel } from "../../base/log.ts";

/** An app log that keeps its records for a test to read; `file` is where an exporter looks for the written ones. */
export function recordedLog(file = "") {
  const records: { lvl: LogLevel; ev: string; fields: LogFields }[] = [];
  const log = (ev: string, fields: LogFields = {}, lvl: LogLevel = "info") => {
    records.push({ lvl, ev, fields });
  };
  const app: AppLog = {
    log,
    warn: (ev, fields) => log(ev, fields, "warn"),
    error: (ev, fields) => log(ev, fields, "error"),
    recent: () =>
      records.map(({ lvl, ev, fields }, i) => ({
        n: i + 1,
        ts: "2026-11-03T09:00:00.000Z",
        lvl,
        ev,
        ...fields,
      })),
    FILE: file,
  };
  return { app, records };
}
