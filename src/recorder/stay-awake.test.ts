import assert from "node:assert/strict";
import { test } from "node:test";
import { movedClock, seconds } from "../base/testing/moved-clock.ts";
import { createStayAwake } from "./stay-awake.ts";

test("the computer stays awake while seconds are recorded, and may sleep in a long pause and after the end", async () => {
  const clock = movedClock();
  let isAwake = false;
  const { tick } = createStayAwake({ clock, keepAwake: (on) => (isAwake = on) });
  const record = async (count: number) => {
    for (let second = 0; second < count; second++) {
      await clock.advance(seconds(1));
      tick();
    }
  };
  await record(600);
  assert.equal(isAwake, true);
  await clock.advance(seconds(59));
  assert.equal(isAwake, true);
  await clock.advance(seconds(1));
  assert.equal(isAwake, false);
  await record(1);
  assert.equal(isAwake, true);
});
