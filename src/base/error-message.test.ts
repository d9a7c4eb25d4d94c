import assert from "node:assert/strict";
import { readFileSync } from "node:fs";
import { test } from "node:test";
import { faultOf, placesOf } from "./error-message.ts";

const thrown = (run: () => unknown): unknown => {
  try {
    return run();
  } catch (error) {
    return error;
  }
};

test("a log says what failed, and neither a meeting's title nor what a file holds", () => {
  const missing = thrown(() => readFileSync("/Meetings/2136 · Layoffs in Q3/Minutes.md"));
  assert.equal(faultOf(missing), "ENOENT open");
  const unreadable = thrown(() => JSON.parse('{"title": Layoffs in Q3}'));
  assert.doesNotMatch(faultOf(unreadable), /Layoffs/);
  assert.match(faultOf(unreadable), /not valid JSON|JSON/);
  assert.equal(faultOf(new Error("no answer in time")), "no answer in time");
  assert.equal(faultOf("gone"), "gone");
  assert.equal(faultOf(null), "null");

  const places = placesOf(missing);
  assert.match(places, /error-message\.test\.ts/);
  assert.doesNotMatch(places, /Layoffs/);
});
