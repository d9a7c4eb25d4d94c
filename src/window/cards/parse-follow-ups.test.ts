import assert from "node:assert/strict";
import { test } from "node:test";
import { parsePrior } from "./parse-follow-ups.ts";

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
