import assert from "node:assert/strict";
import { test } from "node:test";
import { VOICE } from "../../../dev/speech/for-tests.ts";
import { Segmenter } from "../../speech/segmenter.ts";
import { createMixer } from "./mixer.ts";

const block = (value: number) => new Float32Array(128).fill(value);

test("the microphone steps back at once while the computer speaks, and returns slowly", () => {
  const mix = createMixer();
  /** How much of the microphone remains after so many more blocks. */
  const share = (blocks: number, system: number) => {
    let mixed = 0;
    for (let i = 0; i < blocks; i++) mixed = mix(block(0.5), block(system))!.samples[0]!;
    return Number(((mixed - system) / 0.5).toFixed(2));
  };
  assert.deepEqual(
    [share(1, 0), share(1, 0.0079), share(1, 0.1), share(6, 0.1), share(1, 0), share(50, 0), share(300, 0)],
    [1, 1, 0.6, 0.21, 0.22, 0.72, 1],
  );
});

/** Three seconds of a voice and one of silence, again and again. */
const voice = new Int16Array(VOICE.slice().buffer);
const speech = Float32Array.from({ length: 20 * 64_000 }, (_, i) => (voice[i % 64_000] ?? 0) / 32_768);
const noise = (rms: number) =>
  Float32Array.from({ length: speech.length }, () => (Math.random() - 0.5) * rms * Math.sqrt(12));

test("a hum of the computer costs no word in the room, and a voice above it lowers the microphone", () => {
  const cases: [what: string, hum: number, seconds: number, isSpoken: boolean][] = [
    ["a soft hum", 0.01, 0, false],
    ["a loud hum", 0.05, 0, false],
    ["a fan that starts slowly", 0.05, 30, false],
    ["somebody in the call", 0, 0, true],
    ["somebody in the call over a hum", 0.01, 0, true],
  ];
  for (const [what, level, seconds, isSpoken] of cases) {
    const hum = noise(level);
    const system = hum.map(
      (sample, i) => sample * Math.min(1, i / 16_000 / (seconds || 1)) + (isSpoken ? speech[i]! : 0),
    );
    const mix = createMixer();
    const heard = new Uint8Array(speech.length);
    const cutter = new Segmenter({
      sr: 16_000,
      minLen: 3,
      softLen: 6,
      maxLen: 12,
      onSegment: ({ t0, pcm }) => heard.fill(1, t0 * 16_000, t0 * 16_000 + (pcm?.length ?? 0)),
    });
    let [of, left] = [0, 0];
    for (let i = 0; i < speech.length; i += 128) {
      const own = speech.subarray(i, i + 128).map((sample) => sample / 4);
      const computer = system.subarray(i, i + 128);
      const { samples, microphone } = mix(own, computer)!;
      cutter.push(samples, microphone);
      // The first seconds tell what is steady.
      for (let k = 0; i > 3 * 16_000 && k < 128; k++) {
        of += own[k]! ** 2;
        left += (samples[k]! - computer[k]!) * own[k]!;
      }
    }
    cutter.flush();
    const lost = speech.findIndex((sample, i) => Math.abs(sample) > 0.1 && !heard[i]);
    assert.equal(lost, -1, `${what}: the word at ${lost / 16_000} s is in no piece`);
    const share = left / of;
    assert.ok(isSpoken ? share < 0.3 : share > 0.95, `${what}: ${share} of the microphone`);
  }
});

test("either side may be missing, and with neither there is nothing to cut", () => {
  const mix = createMixer();
  assert.equal(mix(undefined, undefined), null);
  assert.equal(mix(block(0.25))!.samples[127], 0.25);
  assert.equal(mix(undefined, block(0.25))!.samples[127], 0.25);
});
