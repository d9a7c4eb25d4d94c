import assert from "node:assert/strict";
import { chmodSync, mkdirSync, readdirSync, readFileSync, statSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { atomicWrite } from "./atomic-write.ts";
import { tempFolder } from "./testing/temp-folder.ts";

test("replaces the file whole, with its mode, and leaves nothing beside it", (t) => {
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
