import assert from "node:assert/strict";
import { test } from "node:test";
import { minutes, movedClock } from "../base/testing/moved-clock.ts";
import { watchOnline } from "./online-watch.ts";

test("a network that comes after the start, as Wi-Fi does, or back later, is told once each time", async () => {
  const clock = movedClock();
  let isOnline = false;
  let returns = 0;
  const stop = watchOnline(
    clock,
    () => isOnline,
    () => returns++,
  );
  const seen: number[] = [];
  for (isOnline of [true, true, false, true]) {
    await clock.advance(minutes(1));
    seen.push(returns);
  }
  stop();
  assert.deepEqual(seen, [1, 1, 1, 2]);
});
