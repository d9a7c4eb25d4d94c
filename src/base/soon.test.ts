import assert from "node:assert/strict";
import { test } from "node:test";
import { soon } from "./soon.ts";
import { movedClock } from "./testing/moved-clock.ts";

test("calls within the wait become one run, that long after the first", async () => {
  const clock = movedClock(0);
  const runs: number[] = [];
  const redraw = soon(clock, 100, () => runs.push(clock.now()));
  for (let n = 0; n < 10; n++) {
    redraw.call();
    await clock.advance(5);
  }
  await clock.advance(1000);
  redraw.call();
  await clock.advance(1000);
  assert.deepEqual(runs, [100, 1150]);
  redraw.call();
  redraw.stop();
  await clock.advance(1000);
  assert.equal(runs.length, 2);
});
