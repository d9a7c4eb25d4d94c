import assert from "node:assert/strict";
import fs, { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { basename, join } from "node:path";
import { test } from "node:test";
import { seconds } from "../base/testing/moved-clock.ts";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { testDiag } from "./testing/test-diag.ts";

const line = (n: number, more = {}) =>
  `${JSON.stringify({ ts: "2026-11-03T09:00:00.000Z", lvl: n % 2 ? "error" : "info", ev: "meeting.x", count: n, ...more })}\n`;
const read = (file: string | null) => JSON.parse(readFileSync(file!, "utf8"));

test("the export holds the end of the log, whole lines only, and nothing private", (t) => {
  const folder = tempFolder(t);
  const logFile = join(folder, "app.log");
  const many = Array.from({ length: 3000 }, (_, n) => line(n, { title: "Salaries", state: "x".repeat(400) }));
  writeFileSync(logFile, `${many.join("")}{"ev":"tonefix.run","ms":1}\nnot json\n`);
  const { diag } = testDiag({ logFile });
  const file = diag.exportFile(join(folder, "diagnostics"));
  const content = read(file);
  assert.match(basename(file!), /^Quorvel-Diagnostics-\d{8}-\d{6}\.json$/);
  assert.deepEqual(content.summary, { events: 1500, errors: 750, warns: 0, counts: { "meeting.x": 1500 } });
  assert.deepEqual([content.events[0].count, content.events.at(-1).count], [1500, 2999]);
  assert.equal(JSON.stringify(content).includes("Salaries"), false);

  writeFileSync(logFile, `${line(1, { state: "x".repeat(2 ** 20) })}${line(2)}`);
  assert.deepEqual(
    diag.snapshot().events.map((event) => event.count),
    [2],
  );
});

test("without a readable log the run's own records are exported; the newest ten files stay", async (t) => {
  const folder = tempFolder(t);
  const { diag, clock } = testDiag({ logFile: join(folder, "missing.log") });
  diag.emit("meeting.x", { words: 3 }, "warn");
  writeFileSync(join(folder, "Quorvel-Diagnostics-notes.json"), "mine");
  const files: (string | null)[] = [];
  for (let i = 0; i < 12; i++) {
    files.push(diag.exportFile(folder));
    await clock.advance(seconds(1));
  }
  assert.equal(read(files[11]!).events[0].words, 3);
  const kept = [...files.slice(2).map((file) => basename(file!)), "Quorvel-Diagnostics-notes.json"];
  assert.deepEqual(readdirSync(folder).sort(), kept.sort());
});

test("an export that cannot be written says so and leaves nothing behind", (t) => {
  const folder = tempFolder(t);
  const { diag, records } = testDiag();
  const first = diag.exportFile(join(folder, "first"))!;
  mkdirSync(join(folder, basename(first), "in the way"), { recursive: true });
  assert.equal(diag.exportFile(folder), null);
  assert.deepEqual(readdirSync(folder).sort(), [basename(first), "first"].sort());
  assert.deepEqual([records.at(-1)!.ev, records.at(-1)!.lvl], ["diag.export_failed", "warn"]);
});

test("a disk that fills up during an export keeps no half of the file", (t) => {
  const folder = join(tempFolder(t), "diagnostics");
  const { diag } = testDiag();
  const write = fs.writeFileSync;
  t.mock.method(fs, "writeFileSync", (file: string, text: string) => {
    write(file, text.slice(0, 100));
    throw Object.assign(new Error("no space left on device"), { code: "ENOSPC" });
  });
  syncBuiltinESMExports();
  t.after(() => {
    t.mock.restoreAll();
    syncBuiltinESMExports();
  });
  assert.equal(diag.exportFile(folder), null);
  assert.deepEqual(readdirSync(folder), []);
});
