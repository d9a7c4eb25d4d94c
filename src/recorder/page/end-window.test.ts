import assert from "node:assert/strict";
import { test } from "node:test";
import { createEndWindow } from "./end-window.ts";

test("sound held after End comes back whole and in order, or is dropped with all that follows", () => {
  const capture = { live: false };
  const got: number[] = [];
  const end = createEndWindow(capture, (block) => got.push(block.samples[0]!));
  const numbers = (from: number, to: number) => Array.from({ length: to - from }, (_, i) => from + i);
  /** A tenth of a second each, marked with its number. */
  const hear = (from: number, to: number) => {
    for (const number of numbers(from, to))
      end.take({ samples: new Float32Array(1600).fill(number), microphone: 0 });
  };
  assert.equal(end.holdEnd(), false, "nothing to hold yet");
  assert.equal(end.releaseEnd(), 0);
  capture.live = true;

  hear(0, 2);
  assert.equal(end.holdEnd(), true);
  hear(2, 20);
  assert.equal(end.holdEnd(), true, "pressed twice");
  hear(20, 32);
  assert.deepEqual(got.splice(0), numbers(0, 2));
  assert.equal(end.releaseEnd(), 3);
  hear(32, 33);
  assert.deepEqual(got.splice(0), numbers(2, 33));

  end.holdEnd();
  hear(0, 700);
  assert.equal(end.releaseEnd(), 60, "a minute at most");
  assert.equal(got.splice(0).length, 600);

  end.holdEnd();
  hear(0, 20);
  assert.equal(end.dropEnd(), 2);
  hear(20, 30);
  assert.equal(end.holdEnd(), false, "closed for good");
  assert.equal(end.dropEnd(), 0);
  assert.deepEqual(got, []);
});
