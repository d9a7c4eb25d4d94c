import assert from "node:assert/strict";
import { join } from "node:path";
import { test } from "node:test";
import { freeBytes } from "./free-bytes.ts";
import { tempFolder } from "./testing/temp-folder.ts";

test("a folder that is still to be made has the room of its nearest parent", (t) => {
  const made = tempFolder(t);
  const room = freeBytes(join(made, "not", "yet", "there"));
  assert.ok(room !== null && room > 0);
  // Other programs write meanwhile; the two answers only have to be of the same volume.
  assert.ok(Math.abs(room - freeBytes(made)!) < room / 2);
  assert.equal(freeBytes(""), null);
});
