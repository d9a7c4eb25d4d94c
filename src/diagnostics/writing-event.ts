import { isRecord } from "../base/is-record.ts";
import type { LogLevel } from "../base/log.ts";

/**
 * A rewrite of what somebody typed, as diagnostics tell it: how it went and in which buckets, never the text or where it was
 * written.
 */
type WritingDiag = {
  ev: "keyboard.rewrite";
  level: LogLevel;
  fields: {
    outcome: string;
    scope?: "selection" | "field";
    dur?: string;
    len?: string;
    engine?: string;
  };
};

type Outcome = [code: string, level: LogLevel];

/** What the event says of a rewrite, by the reason that the log gives. */
const SKIPPED: Record<string, Outcome> = {
  busy: ["busy", "warn"],
  secure: ["secure_field", "info"],
  untrusted: ["no_access", "warn"],
  empty: ["empty", "info"],
  none: ["empty", "info"],
  too_long: ["too_long", "info"],
};
const FAILED: Record<string, Outcome> = {
  timeout: ["timeout", "warn"],
  limit: ["limit", "warn"],
  no_key: ["no_key", "warn"],
};

/** Buckets for how long the model took, and for how long the text was: never the exact numbers. */
const DUR: Buckets = {
  steps: [
    [250, "lt250ms"],
    [1000, "lt1s"],
    [3000, "lt3s"],
    [8000, "lt8s"],
  ],
  rest: "ge8s",
};
const LEN: Buckets = {
  steps: [
    [1, "0"],
    [100, "lt100"],
    [500, "lt500"],
    [2000, "lt2k"],
    [6000, "lt6k"],
  ],
  rest: "ge6k",
};

/** Turns the app log's record of one rewrite into its event; null when the record tells no outcome. */
export function writingEvent(record: unknown): WritingDiag | null {
  if (!isRecord(record)) return null;
  const { outcome, why, selection, ms, chars, engine } = record;
  const known = outcomeOf(outcome, String(why));
  if (!known) return null;
  const [code, level] = known;
  const fields: WritingDiag["fields"] = { outcome: code };
  if (typeof selection === "boolean") fields.scope = selection ? "selection" : "field";
  const dur = bucketOf(ms, DUR);
  if (dur) fields.dur = dur;
  const len = bucketOf(chars, LEN);
  if (len) fields.len = len;
  if (typeof engine === "string" && /^[a-z0-9_-]{1,24}$/.test(engine)) fields.engine = engine;
  return { ev: "keyboard.rewrite", level, fields };
}

function outcomeOf(outcome: unknown, why: string): Outcome | null {
  const of = (table: Record<string, Outcome>, other: Outcome) =>
    Object.hasOwn(table, why) ? table[why]! : other;
  switch (outcome) {
    case "replaced":
      return ["ok", "info"];
    case "same":
      return ["same", "info"];
    case "rejected":
      return ["rejected", "warn"];
    case "skipped":
      return of(SKIPPED, ["unreadable", "warn"]);
    case "failed":
      // The server's reports know no word for a sign-in that is missing, so that is among these, too.
      return of(FAILED, ["server_error", "error"]);
    case "write_failed":
      return ["write_failed", "warn"];
    default:
      return null;
  }
}

type Buckets = { steps: [below: number, name: string][]; rest: string };

function bucketOf(value: unknown, { steps, rest }: Buckets): string | undefined {
  if (typeof value !== "number" || !(value >= 0)) return undefined;
  return steps.find(([below]) => value < below)?.[1] ?? rest;
}
