import assert from "node:assert/strict";
import { test } from "node:test";
import { remembered } from "./remembered.ts";

test("a text is read once while passes meet it, and forgotten when they don't", () => {
  let read: string[] = [];
  const length = remembered((text) => {
    read.push(text);
    return text.length;
  }, 2);
  const pass = (...texts: string[]) => {
    read = [];
    assert.deepEqual(
      texts.map(length),
      texts.map((text) => text.length),
    );
    return read.join("");
  };
  assert.equal(pass("a", "", "a", "b", "c"), "abc");
  assert.equal(pass("b", "c"), "", "met in the pass before");
  assert.equal(pass("d", "e", "f", "g", "b"), "defgb");
});
