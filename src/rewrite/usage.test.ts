import assert from "node:assert/strict";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { report } from "./usage.ts";

const NOON = new Date(2026, 10, 10, 12).getTime();
const DAY = 86_400_000;

const line = (at: number, fields: object) =>
  JSON.stringify({ ts: new Date(at).toISOString(), lvl: "info", ev: "tonefix.run", ...fields });

test("the report counts days, applications and outcomes, also from the log before this one", (t) => {
  const folder = tempFolder(t);
  assert.match(report(folder, NOON), /^No rewrites yet/);
  const mail = { outcome: "replaced", app: "com.example.mail" };
  writeFileSync(
    join(folder, "quorvel.log.1"),
    [
      line(NOON - 20 * DAY, { ...mail, ms: 4000, chars: 41 }),
      JSON.stringify({
        ts: NOON - 10 * DAY,
        ev: "tonefix.done",
        app: "com.example.chat",
        ms: 3000,
        chars: 40,
      }),
      JSON.stringify({ ts: NOON - 9 * DAY, ev: "tonefix.done", wrote: false }),
      '{"ts":"2026-11-01","ev":"tonefix.run","outcome":"repl',
    ].join("\n"),
  );
  writeFileSync(
    join(folder, "quorvel.log"),
    [
      line(NOON - 6 * DAY - 3_600_000, { ...mail, ms: 2000, chars: 10 }),
      line(NOON - 3_600_000, { outcome: "same", ms: 1000 }),
      line(NOON - 3_500_000, { outcome: "skipped", why: "secure", app: "com.example.mail" }),
      line(NOON - 3_400_000, { outcome: "never heard of" }),
      JSON.stringify({ ts: "no date", ev: "tonefix.same" }),
      JSON.stringify({ ts: NOON, ev: "tonefix.engine", engine: "local" }),
    ].join("\n"),
  );
  assert.equal(
    report(folder, NOON),
    `Rewrites: 1 today, 2 in the last 7 days, 4 in total (on 4 days, 2026-10-21 to 2026-11-10).
Replaced: 3 (1 on drafts over 40 characters). Median time: 2.0 s.

By outcome, all 6 double-taps:
  3  replaced
  1  already good
  1  could not be put back
  1  skipped

By app (total / last 7 days / today):
  2 / 1 / 0  com.example.mail
  1 / 0 / 0  com.example.chat
  1 / 1 / 1  (app not recorded)

The log cannot tell whether you kept a rewrite or undid it with ⌘Z.`,
  );
});

test("the report counts double taps that rewrote nothing, and lists twelve applications at most", (t) => {
  const folder = tempFolder(t);
  const file = join(folder, "quorvel.log");
  writeFileSync(file, line(NOON, { outcome: "skipped", app: "a" }));
  const none = report(folder, NOON);
  assert.match(
    none,
    /^Rewrites: 0 today, 0 in the last 7 days, 0 in total \(on 0 days, .*\nReplaced: 0 \(0 on .*\)\.\n/,
  );
  assert.doesNotMatch(none, /By app/);
  const thirteen = Array.from({ length: 13 }, (_, n) => line(NOON, { outcome: "same", app: `app${n}` }));
  writeFileSync(file, thirteen.join("\n"));
  assert.match(report(folder, NOON), /\(on 1 day, /);
  assert.equal(report(folder, NOON).match(/ app\d+$/gm)?.length, 12);
});
