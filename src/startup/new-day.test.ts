import assert from "node:assert/strict";
import { EventEmitter } from "node:events";
import { test } from "node:test";
import { movedClock } from "../base/testing/moved-clock.ts";
import { addNewDay } from "./new-day.ts";

test("the window's days are drawn anew at each midnight, and after a night's sleep", async () => {
  const clock = movedClock(new Date(2026, 10, 3, 23, 59).getTime());
  const app = new EventEmitter();
  const drawn: number[] = [];
  const account = { refresh: () => drawn.push(new Date(clock.now()).getDate()) };
  const day = addNewDay({ clock, desktop: { app }, account } as never);
  day.start();
  await clock.advance(24 * 60 * 60_000);
  assert.deepEqual(drawn, [3, 4]);
  app.emit("resume");
  await clock.advance(60_000);
  assert.deepEqual(drawn, [3, 4, 4, 5]);
  day.stop();
  await clock.advance(48 * 60 * 60_000);
  assert.equal(drawn.length, 4);
});
