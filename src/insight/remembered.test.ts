import assert from "node:assert/strict";
import { test } from "node:test";
import { forgetTexts, remembered, turnPage } from "./remembered.ts";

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
  turnPage();
  assert.equal(pass("c"), "", "met in the pass before");
  turnPage();
  turnPage();
  assert.equal(pass("c"), "c");
  forgetTexts();
  assert.equal(pass("c"), "c");
});
