import assert from "node:assert/strict";
import { test } from "node:test";
import { coalesced } from "./coalesced.ts";
import { movedClock, settle } from "./testing/moved-clock.ts";

test("a burst is answered at once, and once more when it is over", async () => {
  const clock = movedClock(0);
  const runs: string[] = [];
  const read = coalesced(clock, 500, async (why: string) => {
    runs.push(`${clock.now()} ${why}`);
    await new Promise<void>((done) => clock.setTimeout(done, 200));
    if (why === "b") throw new Error("offline");
  });
  void read("a");
  await clock.advance(100);
  void read("lost");
  const last = read("b");
  await clock.advance(300);
  assert.deepEqual(runs, ["0 a"], "the first run is over, but it has only just begun");
  await clock.advance(400);
  await last;
  // A work that takes longer than the gap is still waited for.
  await clock.advance(1000);
  void read("c");
  await settle();
  assert.deepEqual(runs, ["0 a", "500 b", "1800 c"]);
});

test("a clock that is set back holds nothing up", async () => {
  const clock = movedClock(0);
  let setBackMs = 0;
  let runs = 0;
  const read = coalesced({ ...clock, now: () => clock.now() - setBackMs }, 500, async () => void runs++);
  await read();
  setBackMs = 3_600_000;
  void read();
  await clock.advance(500);
  assert.equal(runs, 2);
});
