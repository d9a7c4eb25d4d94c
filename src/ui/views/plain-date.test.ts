import assert from "node:assert/strict";
import test from "node:test";
import { plainDate } from "./plain-date.ts";

test("a day says its year where that isn't this one, and what is no date stays as written", () => {
  const now = new Date(2026, 10, 25).getTime();
  const days = [" 2026-11-05 ", "2024-12-05", "2026-11-05T09:00:00Z", "next Friday", "2026-13-45", null];
  assert.deepEqual(
    days.map((day) => plainDate(day, "en", now)),
    ["5 Nov", "5 Dec 2024", "5 Nov", "next Friday", "2026-13-45", ""],
  );
});
