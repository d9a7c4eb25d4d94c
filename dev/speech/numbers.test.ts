import assert from "node:assert/strict";
import { test } from "node:test";
import { numbersHeard, numbersIn, soundOfNumbers, tornIn, wordsFor } from "./numbers.ts";

const SOUND = soundOfNumbers({ from: 205, to: 206 });
const at = (second: number) => 2 * Math.round(16_000 * second);
/** The second number is said from here to a second later. */
const SAID = 4;
const textOf = (sounds: Uint8Array[], lang = "en") =>
  sounds
    .flatMap(numbersHeard)
    .map((number) => wordsFor(number, lang))
    .join(" ");

test("a number that was cut counts once, sound that was sent twice counts twice", () => {
  const cases: [what: string, cutAt: number, again: number, lang: string, read: number[]][] = [
    ["cut before it", 0, 0, "en", [205, 206]],
    ["cut early", 0.1, 0, "en", [205, 206]],
    ["cut in a syllable", 0.35, 0, "en", [205, 206]],
    ["cut between syllables", 0.5, 0, "ar", [205, 206]],
    ["cut late", 0.9, 0, "en", [205, 206]],
    ["a third again", 0.5, 0.3, "en", [205, 206, 206]],
    ["half again", 0.75, 0.5, "ar", [205, 206, 206]],
    ["its end again", 1, 0.3, "en", [205, 206, 206]],
    ["the whole again", 1.2, 1.5, "en", [205, 206, 206]],
  ];
  for (const [what, cutAt, again, lang, read] of cases) {
    const cut = SAID + cutAt;
    const pieces = [SOUND.subarray(0, at(cut)), SOUND.subarray(at(cut - again))];
    for (const sounds of [pieces, [Buffer.concat(pieces)]]) {
      const text = textOf(sounds, lang);
      assert.deepEqual([numbersIn(text), tornIn(text)], [read, []], `${what}: ${text}`);
    }
  }
});

test("a number of which half a second was lost is torn, wherever it was lost", () => {
  for (const [from, to] of [
    [-0.5, 0.5],
    [0.2, 0.7],
    [0.3, 0.8],
    [0.5, 1.5],
  ] as const) {
    const pieces = [SOUND.subarray(0, at(SAID + from)), SOUND.subarray(at(SAID + to))];
    for (const sounds of [pieces, [Buffer.concat(pieces)]]) {
      const text = textOf(sounds);
      assert.deepEqual([numbersIn(text), tornIn(text)], [[205, 206], [206]], `${from} to ${to}: ${text}`);
    }
  }
});

test("a number is read once where a busy computer lost a hundredth of a second here and there", () => {
  const kept = Array.from({ length: 600 }, (_, i) => i)
    .filter((i) => (i * i) % 23 >= 2)
    .map((i) => SOUND.subarray(at(i / 100), at((i + 1) / 100)));
  assert.deepEqual(
    numbersHeard(Buffer.concat(kept)).map(({ number }) => number),
    [205, 206],
  );
});
