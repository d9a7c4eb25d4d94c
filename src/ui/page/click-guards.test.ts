import assert from "node:assert/strict";
import { test } from "node:test";
import { createListGuard, createSpotGuard, createUndoGuard } from "./click-guards.ts";

test("a click meant for what stood there a moment before is dropped", () => {
  let at = 10_000;
  const now = () => at;
  const list = createListGuard({ now });
  const undo = createUndoGuard({ now });
  assert.equal(undo.allow(), false, "nothing to undo");
  list.observe("a");
  undo.observe(true);
  at += 399;
  list.observe("a");
  undo.observe(true);
  assert.equal(list.allow(), false);
  at += 1;
  assert.equal(list.allow(), true);
  at += 199;
  assert.equal(undo.allow(), false);
  at += 1;
  assert.equal(undo.allow(), true);
  undo.observe(false);
  undo.observe(true);
  assert.equal(undo.allow(), false, "a new Undo waits anew");
});

test("on the same spot other rows are pressed only by a second click", () => {
  const spot = createSpotGuard();
  const clicks = [
    [100, 100, "a b", true],
    [108, 92, "b", false],
    [108, 92, "b", true],
    [117, 92, "c", true],
  ] as const;
  for (const [x, y, rows, allowed] of clicks) assert.equal(spot.allow(x, y, rows), allowed, `${x} ${rows}`);
  spot.reset();
  assert.equal(spot.allow(117, 92, "d"), true);
});
