import assert from "node:assert/strict";
import { test } from "node:test";
import { faultsOfOthers } from "./others.ts";

test("what the window says of the others may come a moment late, but must be true", () => {
  const answers = { first: 0, away: [[10, 15] as [number, number]] };
  const heard = [
    { from: 1000, to: 10_000 },
    { from: 15_000, to: Number.POSITIVE_INFINITY },
  ];
  const [both, one] = ["mic + system audio", "0:14 · mic only"];
  const cases: [at: number, says: string, isFault: boolean][] = [
    [500, one, false],
    [500, both, true],
    [5000, both, false],
    [5000, one, true],
    [12_000, both, false],
    [13_000, both, true],
    [16_000, one, false],
    [18_000, one, true],
    [18_000, "paused", false],
  ];
  for (const [at, says, isFault] of cases)
    assert.equal(faultsOfOthers({ heard, claims: [{ at, says }] }, answers).length, isFault ? 1 : 0, `${at}`);
  assert.deepEqual(faultsOfOthers({ heard: heard.slice(1), claims: [] }, answers), [
    "the others were heard 1 times",
  ]);
});
