import assert from "node:assert/strict";
import { test } from "node:test";
import { localRewriteAllowed, noLocalModel } from "./release-guard.ts";

test("a release reaches no model on this computer", async () => {
  await assert.rejects(noLocalModel(), { why: "model" });
  assert.throws(() => localRewriteAllowed("true"), { why: "model" });
  assert.equal(localRewriteAllowed(true), true);
});
