import assert from "node:assert/strict";
import { test } from "node:test";
import { compare, type Microphone } from "./numbers-said.ts";

const seconds = (from: number, to: number) => ({ from: 1000 * from, to: 1000 * to });
const microphone = (more: Partial<Microphone> = {}): Microphone => ({
  from: 1,
  openedAt: 0,
  endedAt: 33_500,
  pauses: [],
  sleeps: [],
  ...more,
});
const SOUND = { missing: [], torn: [], twice: [], outOfOrder: [], unsaid: [] };

test("a transcript is held against what was said, and excused only for what nobody could hear", () => {
  const all = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10];
  const cases: [what: string, Microphone[], heard: number[], found: object][] = [
    ["everything", [microphone()], all, SOUND],
    [
      "a number lost, one twice",
      [microphone()],
      [1, 2, 4, 4, 5, 6, 7, 8, 9, 10],
      { missing: [3], twice: [4] },
    ],
    ["two pieces changed places", [microphone()], [1, 3, 2, 4, 5, 6, 7, 8, 9, 10], { outOfOrder: [2] }],
    ["a pause", [microphone({ pauses: [seconds(9, 18)] })], [1, 2, 6, 7, 8, 9, 10], SOUND],
    ["a pause that records", [microphone({ pauses: [seconds(9, 18)] })], all, { unsaid: [3, 4, 5] }],
    ["a lid that was closed", [microphone({ sleeps: [seconds(9, 18)] })], [1, 2, 3, 4, 5, 6, 7], SOUND],
    ["a killed application", [microphone({ killed: true })], [1, 2, 3, 4, 5], SOUND],
    ["two microphones", [microphone(), microphone({ from: 101 })], all, { missing: all.map((n) => n + 100) }],
  ];
  for (const [what, microphones, heard, found] of cases)
    assert.deepEqual(compare(microphones, heard), { ...SOUND, ...found }, what);
});

test("half a number is a fault, but not where a pause cut it", () => {
  const microphones = [microphone({ pauses: [seconds(10.5, 18)] })];
  assert.deepEqual(compare(microphones, [1, 2, 3, 6, 7, 8, 9, 10], [3, 8]), { ...SOUND, torn: [8] });
});
