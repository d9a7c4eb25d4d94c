import assert from "node:assert/strict";
import fs, {
  chmodSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { join } from "node:path";
import { test } from "node:test";
import { atomicWrite } from "./atomic-write.ts";
import { tempFolder } from "./testing/temp-folder.ts";

test("a file is replaced whole, with its mode, and nothing is left beside it", (t) => {
  const folder = tempFolder(t);
  const file = join(folder, "new", "settings.json");
  atomicWrite(file, "one", { mode: 0o600 });
  atomicWrite(file, "two", { mode: 0o600 });
  assert.equal(readFileSync(file, "utf8"), "two");
  assert.equal(statSync(file).mode & 0o777, 0o600);
  assert.deepEqual(readdirSync(join(folder, "new")), ["settings.json"]);
});

test("a target that cannot be replaced throws, keeps what was there and removes the temporary file", (t) => {
  const folder = tempFolder(t);
  const target = join(folder, "taken");
  mkdirSync(join(target, "inside"), { recursive: true });
  chmodSync(target, 0o755);
  assert.throws(() => atomicWrite(target, "text"));
  assert.deepEqual(readdirSync(folder), ["taken"]);
});

test("a link that somebody has put in the way is not followed", (t) => {
  const folder = tempFolder(t);
  const own = join(folder, "own key");
  writeFileSync(own, "secret");
  const file = join(folder, "Minutes.md");
  symlinkSync(own, `${file}.${process.pid}.tmp`);
  atomicWrite(file, "text");
  assert.deepEqual([readFileSync(own, "utf8"), readFileSync(file, "utf8")], ["secret", "text"]);
  assert.ok(lstatSync(file).isFile());
});

test("a file that another program holds for a moment is replaced all the same", (t) => {
  const file = join(tempFolder(t), "meeting.json");
  atomicWrite(file, "old");
  // Only Windows lets a reader hold a file so.
  const { renameSync } = fs;
  let refusals = 2;
  t.mock.method(fs, "renameSync", (from: string, to: string) => {
    if (refusals-- > 0) throw Object.assign(new Error("held"), { code: "EPERM" });
    renameSync(from, to);
  });
  syncBuiltinESMExports();
  t.after(() => {
    t.mock.restoreAll();
    syncBuiltinESMExports();
  });
  atomicWrite(file, "new");
  assert.equal(readFileSync(file, "utf8"), "new");
  assert.equal(refusals, -1);
  refusals = 100;
  assert.throws(() => atomicWrite(file, "lost"), { code: "EPERM" });
  assert.equal(readFileSync(file, "utf8"), "new");
});
