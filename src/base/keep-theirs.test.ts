import assert from "node:assert/strict";
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { digestOf, EDITED, keepTheirs } from "./keep-theirs.ts";
import { tempFolder } from "./testing/temp-folder.ts";

test("each of a person's texts is kept once, and none replaces another", (t) => {
  const folder = tempFolder(t);
  const file = join(folder, "Minutes.md");
  mkdirSync(join(folder, "Minutes (edited 2).md"));
  const places = ["first", "second", "second", "first"].map((text) => keepTheirs(file, text));
  assert.deepEqual(
    places.map((place) => readFileSync(place, "utf8")),
    ["first", "second", "second", "first"],
  );
  assert.deepEqual(readdirSync(folder).sort(), [
    "Minutes (edited 2).md",
    "Minutes (edited 3).md",
    "Minutes (edited).md",
  ]);
  for (const name of readdirSync(folder)) assert.match(name.slice("Minutes".length, -".md".length), EDITED);
});

test("a text that was only saved again reads as before, and one with another word doesn't", (t) => {
  const file = join(tempFolder(t), "Minutes.md");
  writeFileSync(file, "\uFEFF# Plan\r\n\r\nWe agree.\r\n\r\n");
  const written = digestOf("# Plan\n\nWe agree.\n");
  assert.equal(digestOf(readFileSync(file, "utf8")), written);
  assert.notEqual(digestOf("# Plan\n\nWe disagree.\n"), written);
});
