/** What an event carries beside its name: ids, codes, counts and timings, never a person's words. */
export type LogFields = Record<string, unknown>;
export type LogLevel = "info" | "warn" | "error";

/** One line of the app log; the event's own fields follow the three of the header. */
export type LogRecord = { ts: string; lvl: LogLevel; ev: string } & LogFields;

/** The one function that most modules ask for. It never throws. */
export type LogEvent = (event: string, fields?: LogFields) => void;

/**
 * The app log, from which people can send to support what happened. Hand on `log`, `warn` or `error` alone where only that
 * is needed.
 */
export type AppLog = {
  log(event: string, fields?: LogFields, level?: LogLevel): void;
  warn: LogEvent;
  error: LogEvent;
  /** The last records of this run, oldest first, numbered from 1 by `n`. */
  recent(count?: number): ({ n: number } & LogRecord)[];
  /** The log's file. */
  FILE: string;
};
