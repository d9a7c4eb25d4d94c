import assert from "node:assert/strict";
import test from "node:test";
import { has, KEYS, text } from "./sharing.ts";

test("both languages name the same people, places and numbers", () => {
  const found = (words: string) => (words.match(/\{\w+\}|\d+/g) ?? []).sort();
  for (const [key, { en, ar }] of Object.entries(KEYS)) {
    assert.deepEqual(found(ar), found(en), key);
    assert.match(ar, /[\u0621-\u064a]/, key);
    assert.equal(ar.includes("كافو"), en.includes("Kavo"), key);
  }
});

test("values go to their places, and an unknown word is empty", () => {
  assert.equal(text("addedStatus", "ar", { org: "أكمي" }), "تمت الإضافة إلى أكمي");
  assert.equal(text("sharedBy", "en", { name: null }), "Shared by ");
  assert.equal(text("sharedBy"), "Shared by {name}");
  assert.equal(
    text("revokedFromOrg", "en", { org: "{name} $&" }),
    "Removed from {name} $& because {name} removed your access.",
  );
  for (const key of ["nothing", "toString", "constructor"])
    assert.deepEqual([text(key), has(key)], ["", false]);
});
