import assert from "node:assert/strict";
import { readdirSync, readFileSync } from "node:fs";
import { test } from "node:test";
import { fileURLToPath } from "node:url";
import { PAGE_CLASSES, PAGE_PROPERTIES, VIEW_PROPERTIES } from "./names.ts";

test("the style sheet draws every state that the page sets", () => {
  const folder = fileURLToPath(new URL("./style/window/", import.meta.url));
  const sheet = readdirSync(folder)
    .map((file) => readFileSync(folder + file, "utf8"))
    .join("\n");
  const missing = [
    ...PAGE_CLASSES.filter((name) => !new RegExp(`\\.${name}(?![\\w-])`).test(sheet)),
    ...[...PAGE_PROPERTIES, ...VIEW_PROPERTIES].filter((name) => !sheet.includes(`var(${name}`)),
  ];
  // A mark that came to rest looks as it always did.
  assert.deepEqual(missing, ["is-still"]);
});
