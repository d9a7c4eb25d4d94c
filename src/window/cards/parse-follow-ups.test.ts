import assert from "node:assert/strict";
import { test } from "node:test";
import { parsePrior, parseTask } from "./parse-follow-ups.ts";

test("only a link that names its meeting and its certainty counts, and an uncertain one tells nothing of the decision", () => {
  const prior = {
    meetingId: "m8",
    priorKey: "0123456789abcdef",
    text: "Open with both docks.",
    confidence: "linked",
    relation: "changed",
  };
  for (const wrong of [null, [], "m8", {}, { ...prior, meetingId: " " }, { ...prior, confidence: "sure" }])
    assert.equal(parsePrior(wrong), null, JSON.stringify(wrong));
  const possible = parsePrior({
    ...prior,
    confidence: "possible",
    priorKey: prior.priorKey.toUpperCase(),
  });
  assert.deepEqual([possible?.text, possible?.relation, possible?.priorKey], ["", null, null]);
  assert.equal(parsePrior({ ...prior, relation: "toString" })?.relation, null);
});

test("a task whose owner a model wrote as the word null has none", () => {
  const owners = ["Omar", "null", " null "].map((owner) => parseTask({ task: "Call", owner }).owner);
  assert.deepEqual(owners, ["Omar", undefined, undefined]);
});
