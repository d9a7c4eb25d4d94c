import assert from "node:assert/strict";
import { readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { createDetectLog } from "./detect-log.ts";

test("the log goes on where the last run left it, keeps its newest files, and never fails", (t) => {
  const dir = tempFolder(t);
  const open = (folder: string) => createDetectLog({ dir: folder, now: () => 0, maxBytes: 100, keep: 3 });
  const { file } = open(dir);
  writeFileSync(file, "x".repeat(60));
  const { write } = open(dir);
  const numbers = ["١", "٢", "٣", "٤"];
  for (const msg of numbers) write({ ev: "state", msg: msg.repeat(20) });
  const first = (name: string) => readFileSync(join(dir, name), "utf8").match(/[١-٤]/)?.[0];
  assert.deepEqual(readdirSync(dir).sort().map(first), ["٤", "٣", "٢"]);
  assert.match(readFileSync(file, "utf8"), /^\{"ts":"1970-01-01T00:00:00.000Z","ev":"state","msg":"٤+"\}\n$/);
  rmSync(file);
  for (const msg of ["lost with the file", "٥"]) write({ ev: "state", msg });
  assert.match(readFileSync(file, "utf8"), /٥/, "a deleted log begins anew");
  open(file).write({ ev: "state", msg: "no folder can be made here" });
});
