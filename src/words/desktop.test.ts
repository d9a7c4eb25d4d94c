import assert from "node:assert/strict";
import { test } from "node:test";
import { copy } from "./desktop.ts";

test("a notice without a reason, or with nothing to wait for, still reads whole", () => {
  const { shortTitle, shortBody, endedBody } = copy("en");
  assert.equal(shortTitle(0), "Meeting saved: no speech");
  assert.equal(shortBody("Weekly sync", 3, ""), "Weekly sync · 3 min.");
  assert.equal(endedBody(3, ""), "Recorded 3 min. Transcribing and writing the minutes now.");
  assert.equal(copy("ar").endedBody(3, "انتظر."), "تم تسجيل 3 د. انتظر.");
});
