import assert from "node:assert/strict";
import { readFileSync } from "node:fs";
import { test } from "node:test";
import { fileURLToPath } from "node:url";
import { systemClock } from "../../src/base/clock.ts";
import { createPlatform } from "../../src/platform/index.ts";
import { Segmenter, type Utterance } from "../../src/speech/segmenter.ts";
import { whisperEngine } from "../../src/speech/whisper-engine.ts";
import { readMeeting } from "../language-model/rules.ts";
import { listeningSpeech } from "./listening-speech.ts";

const SAMPLE = fileURLToPath(new URL("../samples/meeting.wav", import.meta.url));

test("what matters in the sample meeting is heard word for word", {
  skip: process.platform !== "linux" && "pocketsphinx comes from Debian",
}, async (t) => {
  const engine = whisperEngine({
    paths: listeningSpeech(),
    guardedSpawn: createPlatform().guardedSpawn,
    clock: systemClock,
    log() {},
  });
  t.after(() => engine.stop());
  assert.ok(await engine.ensure());

  // The first two and the last are small talk.
  const pieces = cut(readFileSync(SAMPLE).subarray(44)).slice(2, 6);
  const answers = await Promise.all(
    pieces.map(({ pcm }) => engine.call({ pcm: new Uint8Array(pcm!.buffer) }, { ms: 60_000 })),
  );
  const texts = answers.flatMap(({ lines }) => lines.map(({ text }) => text));
  const { decisions, tasks, questions } = readMeeting(texts.join("\n"), new Date(2026, 10, 3));
  assert.match(decisions[0]!.text, /^We decided to launch .*website on the first of March/);
  assert.deepEqual(
    tasks.map(({ owner, task, due }) => [owner, task, due]),
    [
      ["Sarah", "Write the report", "2026-11-06"],
      ["Anthony", "Buy the tickets", "2026-11-09"],
    ],
  );
  assert.deepEqual(
    questions.map(({ text }) => text),
    ["Should we change the price next year?"],
  );
});

/** As the recorder page cuts it. */
function cut(sound: Buffer): Utterance[] {
  const pieces: Utterance[] = [];
  const onSegment = (piece: Utterance) => piece.pcm && pieces.push(piece);
  const cutter = new Segmenter({ minLen: 3, softLen: 6, maxLen: 12, onSegment });
  const samples = Float32Array.from({ length: sound.length / 2 }, (_, i) => sound.readInt16LE(2 * i) / 32768);
  for (let i = 0; i < samples.length; i += 128) cutter.push(samples.subarray(i, i + 128));
  cutter.flush();
  return pieces;
}
