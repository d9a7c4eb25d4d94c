import assert from "node:assert/strict";
import { mkdirSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { minutes, movedClock, seconds } from "../base/testing/moved-clock.ts";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { stamp, watch } from "./code-watch.ts";

const deep = (levels: number) => Array.from({ length: levels }, (_, i) => `level${i}`).join("/");

test("only a change of code counts, down to four folders below", (t) => {
  const folder = tempFolder(t);
  const put = (file: string) => {
    mkdirSync(join(folder, file, ".."), { recursive: true });
    writeFileSync(join(folder, file), "");
    return stamp([folder]);
  };
  const before = put("main.ts");
  assert.match(before.id, /^[0-9a-f]{10}$/);
  for (const file of ["meeting.wav", ".hidden/a.ts", "node_modules/a/index.js", `${deep(5)}/a.ts`])
    assert.deepEqual(put(file), before, file);
  for (const file of ["page.html", "style.css", "words.json", `${deep(4)}/a.ts`])
    assert.notEqual(put(file).id, before.id, file);
  assert.equal(stamp([folder, join(folder, "missing")]).files, 5);
});

test("changed code is reported once, as soon as no meeting is in the way, and not at all when it was put back", async (t) => {
  const folder = tempFolder(t);
  const file = join(folder, "main.ts");
  writeFileSync(file, "");
  utimesSync(file, 9, 9);
  const clock = movedClock();
  let isIdle = true;
  const told: object[] = [];
  const { start, stop } = watch({
    dirs: [folder],
    clock,
    isIdle: () => isIdle,
    onStale: (change) => told.push(change),
  });
  t.after(stop);
  await clock.advance(minutes(5));
  isIdle = false;
  utimesSync(file, 1, 1);
  await clock.advance(minutes(5));
  utimesSync(file, 9, 9);
  isIdle = true;
  await clock.advance(minutes(5));
  assert.deepEqual(told, []);

  isIdle = false;
  rmSync(file);
  await clock.advance(minutes(5));
  isIdle = true;
  await clock.advance(seconds(30));
  const change = { running: start.id, disk: stamp([folder]).id };
  assert.deepEqual(told, [change]);
  writeFileSync(file, "more");
  await clock.advance(minutes(5));
  assert.deepEqual(told, [change]);
});

test("a release goes by its archive alone, and waits while an installation replaces it", async (t) => {
  const folder = tempFolder(t);
  const clock = movedClock();
  let archive: { size: number; changedAtMs: number } | undefined = { size: 2_000_000, changedAtMs: 1 };
  const told: object[] = [];
  const { start, stop } = watch({
    dirs: [folder],
    archive: () => archive,
    clock,
    isIdle: () => true,
    onStale: (change) => told.push(change),
  });
  t.after(stop);
  // What the shell says of a file inside changes from look to look.
  writeFileSync(join(folder, "main.js"), "");
  await clock.advance(minutes(5));
  archive = undefined;
  await clock.advance(minutes(5));
  assert.deepEqual(told, []);
  archive = { size: 2_000_000, changedAtMs: 2 };
  await clock.advance(minutes(5));
  assert.equal(told.length, 1);
  assert.notDeepEqual(told, [{ running: start.id, disk: start.id }]);
});
