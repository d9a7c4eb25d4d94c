/*
 * Checks the order, timing and counts of a queue that runs two jobs at once. Jobs stay open until
 * a test ends them, and a moved clock sets how long the others wait. Every start and log entry
 * becomes one line of text with its second, so a single comparison covers order and time.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { movedClock, seconds, settle } from "../base/testing/moved-clock.ts";
import { type JobTiming, LiveQueue } from "./live-queue.ts";

function slowEngine() {
  const clock = movedClock();
  const began = clock.now();
  const events: string[] = [];
  const ends = new Map<string, () => void>();
  const note = (text: string) => events.push(`${(clock.now() - began) / 1000} s ${text}`);
  const queue = new LiveQueue<string>({
    clock,
    log: ({ ev, ...fields }) => note(`${ev} ${JSON.stringify(fields)}`),
    run: (job, { fast, wait, shed }: JobTiming) => {
      note(`${job}${fast ? " fast" : ""}${shed ? " shed" : ""} after ${wait / 1000}`);
      if (job === "broken") throw new Error("no sound");
      // The job holds its place in the queue until `end` calls this.
      return new Promise<void>((done) => ends.set(job, done));
    },
  });
  const end = async (job: string) => {
    ends.get(job)!();
    await settle();
  };
  return { clock, events, queue, end };
}

test("two pieces are heard at a time, in order; late ones in one pass, and very late ones after newer speech", async () => {
  const { clock, events, queue, end } = slowEngine();
  queue.push("a");
  queue.push("b");
  queue.push("0 s");
  assert.deepEqual(events, [], "nothing runs inside push");
  await clock.advance(seconds(5));
  queue.push("5 s");
  queue.push("older meeting", { catchUp: true });
  await clock.advance(seconds(5));
  queue.push("10 s");
  // At 30 s the first free place sets "0 s" aside, as it waited more than 25 s and others are
  // behind it. "5 s" has waited exactly 25 s and stays. The catch-up lane starts once the live one
  // is empty, "older meeting" first because it joined earlier.
  await clock.advance(seconds(20));
  assert.equal(queue.size(), 6);
  for (const job of ["a", "b", "5 s", "10 s", "older meeting", "0 s"]) await end(job);
  assert.deepEqual(events, [
    "0 s a after 0",
    "0 s b after 0",
    '30 s live-shed {"waited":30000,"waiting":2}',
    "30 s 5 s fast after 25",
    "30 s 10 s fast after 20",
    "30 s older meeting after 25",
    "30 s 0 s shed after 30",
  ]);
  assert.equal(queue.size(), 0);
  // The 30 s of the job set aside don't enter `maxWait`, which stays at 25 s.
  assert.deepEqual(queue.stats, { done: 6, fast: 2, shed: 1, maxWait: 25_000 });
});

// Both limits are strict: 8000 ms is not yet late. After 60 s the piece gets one pass, but nothing
// newer waits for which it would have to step back.
test("a late piece that waits alone is never set aside, and one that has waited for just 8 s isn't late", async () => {
  for (const [waited, how] of [
    [60_000, "lone fast after 60"],
    [8000, "lone after 8"],
  ] as const) {
    const { clock, events, queue, end } = slowEngine();
    queue.push("a");
    queue.push("b");
    queue.push("lone");
    await clock.advance(waited);
    await end("a");
    assert.equal(events.at(-1), `${waited / 1000} s ${how}`);
  }
});

test("a job that fails settles like any other and lets the next one start", async () => {
  const { events, queue } = slowEngine();
  // The third job can start only if a failed one gives its place back, and `Promise.all` would
  // reject if a failure reached the caller.
  await Promise.all([queue.push("broken"), queue.push("broken"), queue.push("broken")]);
  queue.push("next");
  await settle();
  assert.equal(events.filter((e) => e === '0 s live-job-failed {"error":"no sound"}').length, 3);
  assert.equal(events.at(-1), "0 s next after 0");
});
