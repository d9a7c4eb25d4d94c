import assert from "node:assert/strict";
import { join } from "node:path";
import test from "node:test";
import { localIdFor } from "./account-meeting.ts";
import { inside, safeLocalId, safeName } from "./safe-paths.ts";

const MADE = /^srv-[0-9a-f]{12}$/;

test("only a harmless id names a folder", () => {
  assert.equal(safeLocalId("srv-0123456789ab"), "srv-0123456789ab");
  for (const id of ["a b", "a..b", "../a", "a.", "", "a".repeat(81), undefined, 7])
    assert.match(safeLocalId(id), MADE, String(id));
  assert.match(
    safeLocalId("", () => "a..b"),
    MADE,
  );
});

test("a meeting of the account keeps the id of its recording, or gets one from the server's", () => {
  const id = "ABCDEF01-2345-6789-abcd-ef0123456789";
  assert.equal(localIdFor({ id, localId: "2026-11-03-0900" }), "2026-11-03-0900");
  assert.equal(localIdFor({ id, localId: "../../x" }), "srv-abcdef012345");
  assert.match(localIdFor({ id: "zz" }), MADE);
});

test("any text becomes a name that every system can hold", () => {
  for (const [text, name] of [
    ["..", "Meeting"],
    [". .. .", "Meeting"],
    ["  ", "Meeting"],
    [undefined, "Meeting"],
    ["Plans...", "Plans"],
    ["a/b: c", "a b c"],
    ["up .. down", "up down"],
  ])
    assert.equal(safeName(text), name);
});

test("no path leaves its folder", () => {
  const root = join("/", "data", "meetings");
  assert.equal(inside(root), root);
  assert.equal(inside(root, "..", "meetings", "a"), join(root, "a"));
  for (const parts of [[".."], ["/etc"], ["../meetings-old"], ["a", "../../b"]])
    assert.throws(() => inside(root, ...parts), /^Error: path leaves its folder$/);
});
