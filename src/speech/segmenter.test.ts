import assert from "node:assert/strict";
import { test } from "node:test";
import { Segmenter, type SegmenterOptions, type Utterance } from "./segmenter.ts";

const SR = 16000;
const BLOCK = 128;
const asRecorder: SegmenterOptions = { sr: SR, minLen: 3, softLen: 6, maxLen: 12 };

/** Seconds of sound: a steady tone of this loudness, 0 for silence. */
type Stretch = [seconds: number, loudness: number];
const speech = (seconds: number): Stretch => [seconds, 0.2];
const silence = (seconds: number): Stretch => [seconds, 0];

function sound(stretches: Stretch[]): Float32Array {
  const parts = stretches.map(([seconds, loudness]) =>
    Float32Array.from(
      { length: Math.round(seconds * SR) },
      (_, i) => loudness * Math.sin(i / 7) * Math.SQRT2,
    ),
  );
  const all = new Float32Array(parts.reduce((sum, part) => sum + part.length, 0));
  let at = 0;
  for (const part of parts) {
    all.set(part, at);
    at += part.length;
  }
  return all;
}

function cut(samples: Float32Array, { flush = true } = {}) {
  const heard: (Utterance & { at: number })[] = [];
  const cutter = new Segmenter({ ...asRecorder, onSegment: (u) => heard.push({ ...u, at: cutter.clock }) });
  for (let i = 0; i < samples.length; i += BLOCK) cutter.push(samples.subarray(i, i + BLOCK));
  if (flush) cutter.flush();
  return { heard, cutter };
}

const seconds = (u: Utterance) => (u.pcm?.length ?? 0) / SR;
const near = (actual: number, wanted: number, why: string) =>
  assert.ok(Math.abs(actual - wanted) <= 0.02, `${why}: ${actual}, not ${wanted}`);

test("utterances end at a full pause, at a breath once they are long, and after a long silence", () => {
  const cases: [string, Stretch[], cutAt: number, length: number][] = [
    ["a short sentence waits until 3 s are held", [silence(1), speech(1.5), silence(3)], 3.6, 3],
    ["a full pause", [silence(1), speech(3.5), silence(3)], 5.1, 4.5],
    ["a breath after 6 s", [silence(1), speech(6.2), silence(0.45), speech(1)], 7.6, 7],
    ["one word", [silence(1), speech(0.45), silence(3)], 3.45, 2.85],
  ];
  for (const [name, stretches, cutAt, length] of cases) {
    const { heard } = cut(sound(stretches), { flush: false });
    assert.equal(heard.length, 1, name);
    near(heard[0]!.at, cutAt, `${name}: cut at`);
    near(seconds(heard[0]!), length, `${name}: length`);
    near(heard[0]!.t0, 0.6, `${name}: begins with the pre-roll`);
  }
});

test("nothing is sent for silence, a click, a quiet room, or a breath in a young utterance", () => {
  const cases: [string, Stretch[]][] = [
    ["silence", [silence(20)]],
    ["a click", [silence(1), speech(0.03), silence(20)]],
    ["noise under the first threshold", [[20, 0.0115]]],
    ["a breath after 5 s", [speech(5), silence(0.4), speech(1)]],
  ];
  for (const [name, stretches] of cases)
    assert.equal(cut(sound(stretches), { flush: false }).heard.length, 0, name);

  const { heard, cutter } = cut(sound([silence(20)]));
  assert.deepEqual(
    heard.map(({ pcm, last }) => ({ pcm, last })),
    [{ pcm: null, last: true }],
  );
  near(heard[0]!.t0, 19.6, "the pre-roll that was held");
  near(cutter.clock, 20, "dropped silence counts on the clock");
});

test("a word alone between pauses goes in front of what is said next, or alone when nothing is", () => {
  const no = speech(0.21);
  const cases: [string, Stretch[], { flush: boolean }, [t0: number, length: number][]][] = [
    [
      "something is said next",
      [speech(3), silence(1), no, silence(5), speech(4), silence(1)],
      { flush: false },
      [
        [0, 3.6],
        [3.6, 0.4 + 0.21 + 5 + 4 + 0.6],
      ],
    ],
    ["the meeting ends", [silence(1), no, silence(5)], { flush: true }, [[0.6, 1.01]]],
    ["a long pause", [silence(1), no, silence(15)], { flush: false }, [[0.6, 1.01]]],
    [
      "one after the other",
      [silence(1), no, silence(3), no, silence(15)],
      { flush: false },
      [[0.6, 0.4 + 0.21 + 3 + 0.21 + 0.4]],
    ],
  ];
  for (const [name, stretches, how, wanted] of cases) {
    const { heard } = cut(sound(stretches), how);
    assert.equal(heard.length, wanted.length, name);
    for (const [i, [t0, length]] of wanted.entries()) {
      near(heard[i]!.t0, t0, `${name}: begins`);
      near(seconds(heard[i]!), length, `${name}: length`);
    }
  }
});

test("what was said goes out when the stream stands still, and what follows begins anew", () => {
  const heard: Utterance[] = [];
  const cutter = new Segmenter({ ...asRecorder, onSegment: (u) => heard.push(u) });
  const say = (...stretches: Stretch[]) => {
    const samples = sound(stretches);
    for (let i = 0; i < samples.length; i += BLOCK) cutter.push(samples.subarray(i, i + BLOCK));
  };
  cutter.handOver();
  say(silence(1), speech(1));
  cutter.handOver();
  cutter.handOver();
  say(speech(0.2));
  cutter.handOver();
  assert.deepEqual(
    heard.map((u) => [u.last, u.t0.toFixed(1), seconds(u).toFixed(1)]),
    [
      [false, "0.6", "1.4"],
      [false, "2.0", "0.2"],
    ],
  );
});

test("a voice just above the first threshold is heard from its first word", () => {
  const { heard } = cut(sound([[4, 0.013], silence(1)]), { flush: false });
  assert.equal(heard.length, 1);
  near(heard[0]!.t0, 0, "begins with the sound");
});

test("half a minute without a pause is cut at its quietest moments and loses no sample", () => {
  const dips = [10.5, 19.2];
  const samples = sound([speech(30)]);
  for (const dip of dips) for (let i = dip * SR; i < (dip + 0.1) * SR; i++) samples[i] = samples[i]! * 0.3;
  const { heard } = cut(samples);

  assert.equal(heard.length, 3);
  let end = 0;
  for (const [i, utterance] of heard.entries()) {
    assert.ok(seconds(utterance) <= 12, `${seconds(utterance)} s`);
    near(utterance.t0, end, "begins where the last one ended");
    end += seconds(utterance);
    if (i < dips.length) assert.ok(end > dips[i]! && end < dips[i]! + 0.1, `cut at ${end}`);
  }
  const joined = Buffer.concat(heard.map(({ pcm }) => new Uint8Array(pcm!.buffer)));
  const pushed = Int16Array.from(samples, (sample) => sample * 32767);
  assert.ok(joined.equals(new Uint8Array(pushed.buffer)), "the pieces joined are the sound");
});

test("a last short word after a forced cut is kept", () => {
  const samples = sound([speech(12), speech(0.1), silence(3)]);
  for (let i = 11.7 * SR; i < 11.8 * SR; i++) samples[i] = 0;
  const { heard } = cut(samples, { flush: false });
  assert.equal(heard.length, 2);
  near(heard[0]!.t0 + seconds(heard[0]!), heard[1]!.t0, "nothing lies between the two");
});

test("broken blocks are silence and do not deafen the cutter", () => {
  const samples = sound([silence(1), speech(2), silence(1), speech(2), silence(1)]);
  samples.fill(Number.NaN, 0.5 * SR, 0.6 * SR);
  samples.fill(Number.POSITIVE_INFINITY, 2 * SR, 2.1 * SR);
  const { heard } = cut(samples, { flush: false });
  assert.equal(heard.length, 2);
  const middle = heard[0]!.pcm!.subarray(1.45 * SR, 1.48 * SR);
  assert.ok(middle.every((sample) => sample === 0));
});

test("samples beyond full scale are clamped", () => {
  const { heard } = cut(Float32Array.from({ length: SR }, (_, i) => (i % 2 ? 1.5 : -1.5)));
  assert.deepEqual([...heard[0]!.pcm!.subarray(0, 2)], [-32767, 32767]);
});
