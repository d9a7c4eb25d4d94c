import assert from "node:assert/strict";
import { test } from "node:test";
import { ownerOf } from "./minutes-view.ts";

test("a task whose owner a model wrote as the word null has none", () => {
  const owners = ["Omar", "null", " null "].map((owner) => ownerOf({ task: "Call", owner }));
  assert.deepEqual(owners, ["Omar", null, null]);
});
