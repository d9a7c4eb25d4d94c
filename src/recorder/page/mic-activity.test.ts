import assert from "node:assert/strict";
import { test } from "node:test";
import { micOf } from "../page-answers.ts";
import { BLOCKS_PER_SECOND, createMicActivity } from "./mic-activity.ts";

/** Seconds of the room, each at one level in decibels; null is no sound at all. */
function room(...levels: (number | null)[]) {
  const tracker = createMicActivity();
  for (const db of levels)
    for (let block = 0; block < BLOCKS_PER_SECOND; block++) tracker.push(db === null ? 0 : 10 ** (db / 20));
  return tracker.evidence();
}
const steady = (seconds: number, db: number) => Array<number>(seconds).fill(db);

test("a second is active when it stands out from the room", () => {
  const cases: [what: string, levels: (number | null)[], activeS: number, quietS: number, peakDb: number][] =
    [
      ["no sound", [null], 0, 1, -120],
      ["a fan", steady(10, -50), 0, 10, -50],
      ["a voice above a fan", [...steady(10, -50), -46], 1, 0, -120],
      ["after the voice", [...steady(10, -50), -46, -50, -49], 1, 2, -49],
      ["whispers below all that counts", [...steady(5, -75), -72], 0, 6, -72],
      ["a loud room long ago is forgotten", [-60, ...steady(300, -40), -38], 299, 2, -38],
    ];
  for (const [what, levels, activeS, quietS, peakDb] of cases) {
    const evidence = room(...levels);
    assert.deepEqual(
      [evidence.seconds, evidence.activeS, evidence.quietS, evidence.peakDb],
      [levels.length, activeS, quietS, peakDb],
      what,
    );
  }
  assert.equal(room(null).floorDb, -70);
});

test("a voice in the room counts beside a louder hum in the call", () => {
  const tracker = createMicActivity();
  for (let block = 0; block < 20 * BLOCKS_PER_SECOND; block++)
    tracker.push(0.05, block < 15 * BLOCKS_PER_SECOND ? 0.001 : 0.02);
  assert.deepEqual([tracker.evidence().activeS, tracker.evidence().quietS], [5, 0]);
});

test("broken levels are silence, and a second closes with its last block only", () => {
  const tracker = createMicActivity();
  for (const level of [Number.NaN, -1, Infinity, ...Array(121).fill(0)]) tracker.push(level);
  assert.equal(tracker.evidence().seconds, 0);
  tracker.push(0);
  assert.deepEqual([tracker.evidence().seconds, tracker.evidence().levelDb], [1, -120]);
});

test("evidence crosses from the page whole or not at all", () => {
  const good = { seconds: 9.6, activeS: 1, quietS: 2, floorDb: -70, levelDb: -50, peakDb: -49.6 };
  assert.deepEqual(micOf({ ...good, device: "Headset" }), { ...good, seconds: 10, peakDb: -50 });
  for (const bad of [null, [], {}, { ...good, floorDb: "x" }, { ...good, seconds: 1e8 }])
    assert.equal(micOf(bad), undefined);
});
