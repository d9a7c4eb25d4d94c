import assert from "node:assert/strict";
import { test } from "node:test";
import { movedClock, seconds } from "../base/testing/moved-clock.ts";
import { createScreenRestart } from "./screen-restart.ts";

test("the application restarts for the screen's sound only when that helps and nobody is being recorded", async () => {
  const clock = movedClock();
  const events: string[] = [];
  const now = { needed: false, busy: true };
  const restart = createScreenRestart({
    app: { relaunch: () => events.push("relaunch"), exit: (code) => events.push(`exit ${code}`) },
    permissions: { restartNeeded: () => now.needed },
    isBusy: () => now.busy,
    markClean: (why) => events.push(`clean ${why}`),
    warn: () => events.push("logged"),
    clock,
  });
  assert.equal(restart(), "not-needed");
  now.needed = true;
  assert.equal(restart(), "busy");
  now.busy = false;
  assert.equal(restart(), "restarting");
  assert.deepEqual(events, ["logged"]);
  await clock.advance(seconds(1));
  assert.deepEqual(events, ["logged", "clean relaunch", "relaunch", "exit 0"]);
});
