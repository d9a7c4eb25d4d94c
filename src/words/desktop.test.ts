import assert from "node:assert/strict";
import { test } from "node:test";
import { copy, neutralWriting } from "./desktop.ts";

test("notices end cleanly when there is no reason or nothing to wait for", () => {
  const { shortTitle, shortBody, endedBody } = copy("en");
  assert.equal(shortTitle(0), "Meeting saved: no speech");
  assert.equal(shortBody("Weekly sync", 3, ""), "Weekly sync · 3 min.");
  assert.equal(endedBody(3, ""), "Recorded 3 min. Transcribing and writing the minutes now.");
  assert.equal(copy("ar").endedBody(3, "انتظر."), "تم تسجيل 3 د. انتظر.");
});

test("a writing label never names a model or its maker", () => {
  const labels = [
    "API key missing",
    "Usage limit reached until 5 PM",
    "Couldn't reach the model",
    "gpt is busy",
  ];
  for (const label of labels) assert.equal(neutralWriting(label, "en"), "Couldn't reach the service", label);
  assert.equal(neutralWriting("Replaced. ⌘Z to undo", "ar"), "Replaced. ⌘Z to undo");
});
