import assert from "node:assert/strict";
import { test } from "node:test";
import { minutes, movedClock, seconds } from "../base/testing/moved-clock.ts";
import type { MeetingRecord } from "../record/index.ts";
import { createLongSleep } from "./long-sleep.ts";

const HOUR = minutes(60);

/** A meeting that records, with somebody who speaks in it, and a lid. */
function play() {
  const clock = movedClock();
  const meeting = { status: "recording", elapsed: 0, segments: [] } as unknown as MeetingRecord;
  const meetings = { cur: meeting as MeetingRecord | null };
  let ends = 0;
  const sleep = createLongSleep({
    meetings,
    clock,
    endMeeting() {
      ends++;
      meeting.status = "transcribing";
    },
  });
  return {
    clock,
    ends: () => ends,
    async record(ms: number, isSpoken = true) {
      if (isSpoken) meeting.segments.push({ t0: meeting.elapsed + 1, dur: 3 } as never);
      await clock.advance(ms);
      if (!meeting.paused) meeting.elapsed += ms / 1000;
    },
    pause: () => Object.assign(meeting, { paused: { reason: "manual" } }),
    /** The system may tell of it only after the timers have run. */
    async closeLid(ms: number, lateMs = 0) {
      clock.sleep(ms);
      await clock.advance(lateMs);
      sleep.woke();
    },
  };
}

test("a recording goes on after a short sleep, and has ended after a long one", async () => {
  type World = ReturnType<typeof play>;
  const cases: [what: string, ends: number, live: (world: World) => Promise<unknown>][] = [
    ["a train", 0, ({ closeLid }) => closeLid(2.98 * HOUR)],
    ["a little too long", 1, ({ closeLid }) => closeLid(3.02 * HOUR)],
    ["the system tells late", 1, ({ closeLid }) => closeLid(15 * HOUR, seconds(5))],
    [
      "two trains, and a talk between them",
      0,
      async ({ closeLid, record }) => {
        await closeLid(2 * HOUR);
        await record(minutes(1));
        await closeLid(2 * HOUR);
      },
    ],
    [
      "a night in which the computer wakes each hour by itself",
      1,
      async ({ clock, closeLid, record }) => {
        for (let hour = 0; hour < 8; hour++) {
          clock.sleep(HOUR);
          await record(seconds(20), false);
        }
        await closeLid(HOUR);
        await closeLid(15 * HOUR);
      },
    ],
    [
      "a long pause, and a short sleep in it",
      0,
      async ({ closeLid, pause, record }) => {
        pause();
        await record(4 * HOUR, false);
        await closeLid(minutes(10));
      },
    ],
    [
      "a clock that was hours behind is set right",
      0,
      async ({ clock, closeLid, record }) => {
        clock.set(4 * HOUR);
        await record(minutes(1));
        await closeLid(seconds(5));
        await closeLid(minutes(10));
      },
    ],
  ];
  for (const [what, ends, live] of cases) {
    const world = play();
    await world.record(minutes(20));
    await live(world);
    assert.equal(world.ends(), ends, what);
  }
});
