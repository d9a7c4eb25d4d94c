import assert from "node:assert/strict";
import { test } from "node:test";
import { movedClock, seconds } from "../base/testing/moved-clock.ts";
import type { MeetingRecord, Segment } from "../record/index.ts";
import { createCaptureWatchdog } from "./capture-watchdog.ts";

type Watched = Pick<MeetingRecord, "id" | "status" | "paused" | "sys" | "segments">;
const piece = {} as Segment;

test("a minute after a start, a meeting that should be recording and isn't, or hears nobody, is reported", async () => {
  const cases: [name: string, change: Partial<Watched>, ticks: boolean, found: string[]][] = [
    ["no sign of life", {}, false, ["no_capture"]],
    ["a capture report, nobody speaks", { sys: false }, false, ["no_audio"]],
    ["ticks, nobody speaks", { segments: [null] }, true, ["no_audio"]],
    ["somebody speaks", { segments: [null, piece] }, true, []],
    ["paused", { paused: { reason: "manual", since: 0, at: 0, keep: true } }, false, []],
    ["already ended", { status: "transcribing" }, false, []],
    ["another meeting", { id: "other" }, false, []],
  ];
  for (const [name, change, ticks, expected] of cases) {
    const clock = movedClock();
    const found: string[] = [];
    const cur: Watched = { id: "m", status: "recording", sys: null, segments: [] };
    const note = ({ kind, afterMs }: { kind: string; afterMs: number }) => {
      assert.equal(afterMs, 60_000);
      found.push(kind);
    };
    const watchdog = createCaptureWatchdog({ meetings: { cur }, clock, onFail: note, onQuiet: note });
    watchdog.tick(cur);
    watchdog.arm(cur);
    if (ticks) watchdog.tick(cur);
    Object.assign(cur, change);
    await clock.advance(seconds(59));
    assert.deepEqual(found, [], name);
    await clock.advance(seconds(600));
    assert.deepEqual(found, expected, name);
  }
});

test("a stop ends the watch, and a new start takes it over", async () => {
  const clock = movedClock();
  const found: string[] = [];
  const meetings: { cur: Watched } = { cur: { id: "a", status: "recording", sys: null, segments: [] } };
  const note = ({ m }: { m: Watched }) => found.push(m.id);
  const watchdog = createCaptureWatchdog({ meetings, clock, onFail: note, onQuiet: note });
  watchdog.arm(meetings.cur);
  watchdog.disarm();
  await clock.advance(seconds(90));
  watchdog.arm({ id: "a" });
  await clock.advance(seconds(30));
  meetings.cur = { ...meetings.cur, id: "b" };
  watchdog.arm(meetings.cur);
  await clock.advance(seconds(59));
  assert.deepEqual(found, []);
  await clock.advance(seconds(1));
  assert.deepEqual(found, ["b"]);
});
