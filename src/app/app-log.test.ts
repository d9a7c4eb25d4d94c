import assert from "node:assert/strict";
import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { movedClock } from "../base/testing/moved-clock.ts";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { createAppLog, MAX } from "./app-log.ts";

const lines = (file: string) => readFileSync(file, "utf8").trimEnd().split("\n");

test("each event is one line, in a folder that the first one makes", (t) => {
  const file = join(tempFolder(t), ".quorvel", "quorvel.log");
  const log = createAppLog({ file, clock: movedClock(Date.UTC(2026, 0, 2, 3, 4, 5, 6)) });
  log.log("app.start", { pid: 7, version: "0.1" });
  log.error("config.save_failed", { msg: "القرص ممتلئ" });
  assert.deepEqual(lines(file), [
    '{"ts":"2026-01-02T03:04:05.006Z","lvl":"info","ev":"app.start","pid":7,"version":"0.1"}',
    '{"ts":"2026-01-02T03:04:05.006Z","lvl":"error","ev":"config.save_failed","msg":"القرص ممتلئ"}',
  ]);
  assert.deepEqual(
    log.recent().map(({ n, lvl, ev }) => [n, lvl, ev]),
    [
      [1, "info", "app.start"],
      [2, "error", "config.save_failed"],
    ],
  );
});

test("a log of more than 4 MiB becomes the backup, and the next line begins a new one", (t) => {
  const file = join(tempFolder(t), "quorvel.log");
  writeFileSync(`${file}.1`, "an older backup");
  writeFileSync(file, "x".repeat(MAX - 10));
  const log = createAppLog({ file });
  log.log("passes.the.limit", { text: "ع".repeat(20) });
  assert.ok(statSync(file).size > MAX);
  log.log("after.rotation");
  assert.match(lines(`${file}.1`).join(), /passes\.the\.limit/);
  assert.equal(lines(file).length, 1);
  assert.match(lines(file)[0]!, /after\.rotation/);
});

test("where the log's backup can't be replaced, no line is lost", (t) => {
  const file = join(tempFolder(t), "quorvel.log");
  mkdirSync(join(`${file}.1`, "in the way"), { recursive: true });
  writeFileSync(file, "x".repeat(MAX + 1));
  const log = createAppLog({ file });
  log.log("one");
  log.log("two");
  assert.match(readFileSync(file, "utf8").slice(MAX), /"one"[\s\S]*"two"/);
});

test("the last 500 records stay in memory, whatever becomes of the file", (t) => {
  const folder = tempFolder(t);
  writeFileSync(join(folder, "file"), "");
  const log = createAppLog({ file: join(folder, "file", "quorvel.log") });
  const circular: Record<string, unknown> = {};
  circular.self = circular;
  log.log("not.json", circular);
  for (let i = 2; i <= 600; i++) log.log("tick", { i });
  assert.equal(existsSync(join(folder, "file", "quorvel.log")), false);
  const numbers = (count?: number) => log.recent(count).map(({ n }) => n);
  assert.deepEqual(numbers(3), [598, 599, 600]);
  assert.equal(numbers(1000).length, 500);
  for (const none of [0, -1, Number.NaN]) assert.deepEqual(numbers(none), []);
  log.recent(1)[0]!.ev = "changed";
  assert.equal(log.recent(1)[0]!.ev, "tick");
});
