import assert from "node:assert/strict";
import { test } from "node:test";
import { movedClock, seconds, settle } from "../base/testing/moved-clock.ts";
import { createClosingPiece } from "./closing-piece.ts";

function setUp() {
  const clock = movedClock();
  const events: string[] = [];
  let finishRecording = () => {};
  const closing = createClosingPiece({
    clock,
    closeWithoutSound: () => events.push("closed without sound"),
    recordingSettled: () => new Promise<void>((done) => (finishRecording = done)),
  });
  const next = () => closing.settled().then(() => events.push("next meeting"));
  return { clock, closing, events, next, finishRecording: () => finishRecording() };
}

test("the next meeting waits for the last piece and for the whole recording", async () => {
  const { clock, closing, events, next, finishRecording } = setUp();
  closing.expect();
  void next();
  await clock.advance(seconds(3));
  closing.arrived();
  closing.lost();
  await settle();
  assert.deepEqual(events, [], "a page that dies with nothing more to say costs nothing");
  finishRecording();
  await settle();
  assert.deepEqual(events, ["next meeting"]);
  await clock.advance(seconds(60));
  assert.deepEqual(events, ["next meeting"], "the patience has ended with the piece");
});

test("a page that stays silent or dies costs the meeting its last words, not its end", async () => {
  for (const lose of ["silent", "dead"]) {
    const { clock, closing, events, next, finishRecording } = setUp();
    closing.expect();
    void next();
    if (lose === "silent") await clock.advance(seconds(10));
    else closing.lost();
    await settle();
    finishRecording();
    await clock.advance(seconds(20));
    assert.deepEqual(events, ["closed without sound", "next meeting"], lose);
    assert.equal(closing.isExpected(), false);
  }
});

test("a meeting begins at once when no other is ending", async () => {
  const { closing } = setUp();
  await closing.settled();
  closing.lost();
  assert.equal(closing.isExpected(), false);
});
