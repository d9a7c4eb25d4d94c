import assert from "node:assert/strict";
import { test } from "node:test";
import { createMixer } from "./mixer.ts";

const block = (value: number) => new Float32Array(128).fill(value);

test("the microphone steps back at once while the computer speaks, and returns slowly", () => {
  const mix = createMixer();
  /** How much of the microphone remains after so many more blocks. */
  const share = (blocks: number, system: number) => {
    let mixed = 0;
    for (let i = 0; i < blocks; i++) mixed = mix(block(0.5), block(system))![0]!;
    return Number(((mixed - system) / 0.5).toFixed(2));
  };
  assert.deepEqual(
    [share(1, 0), share(1, 0.0079), share(1, 0.1), share(6, 0.1), share(1, 0), share(50, 0), share(300, 0)],
    [1, 1, 0.6, 0.21, 0.22, 0.72, 1],
  );
});

test("either side may be missing, and with neither there is nothing to cut", () => {
  const mix = createMixer();
  assert.equal(mix(undefined, undefined), null);
  assert.equal(mix(block(0.25))![127], 0.25);
  assert.equal(mix(undefined, block(0.25))![127], 0.25);
});
