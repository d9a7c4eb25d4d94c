import assert from "node:assert/strict";
import { test } from "node:test";
import { numbersIn, soundOfNumbers } from "../../dev/speech/numbers.ts";
import { type SlowSpeech, slowSpeech } from "../../dev/speech/slow-speech.ts";
import { type Clock, systemClock } from "../base/clock.ts";
import { minutes, movedClock } from "../base/testing/moved-clock.ts";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { createPlatform } from "../platform/index.ts";
import type { MeetingRecord } from "../record/index.ts";
import { createLanguageRules, createSpeechHooks, LiveStt, whisperEngine } from "../speech/index.ts";
import { testStore } from "./testing/test-store.ts";
import { saidText } from "./unheard.ts";

/** A store whose speech server takes its time, on the clock of real life if there is no other. */
function storeWith(t: { after(run: () => void): void }, settings: SlowSpeech, clock: Clock = systemClock) {
  const home = tempFolder(t);
  const speech = slowSpeech(home, settings);
  const common = { clock, log() {} };
  const { guardedSpawn } = createPlatform();
  const live = new LiveStt({
    ...common,
    languages: createLanguageRules({ env: {}, home }),
    hooks: createSpeechHooks(),
    whisper: whisperEngine({ ...common, paths: speech.paths, guardedSpawn }),
  });
  const { store } = testStore(t, {
    home,
    clock,
    createLive: () => live,
    summarizer: async () => '{"title":"Numbers","summary":"We counted."}',
  });
  t.after(() => store.stopLive());

  /** Records a number in each piece, and ends with the last one; answers when the meeting has come to rest. */
  const record = async (numbers: number[]): Promise<MeetingRecord> => {
    const meeting = store.start({ lang: "en" });
    for (const [i, number] of numbers.entries()) {
      const sound = soundOfNumbers({ from: number, to: number });
      store.segment(i, sound, 3 * i, i === numbers.length - 1, 3 * i + 3);
    }
    await store.queue;
    return meeting;
  };
  const loads = () => speech.happened().filter(({ did }) => did === "load").length;
  return { store, speech, record, loads };
}

const FIVE = [1, 2, 3, 4, 5];
const result = (meeting: MeetingRecord) => [
  meeting.status,
  meeting.summary?.title,
  meeting.error,
  ...numbersIn(saidText(meeting)),
];
const complete = ["done", "Numbers", "", ...FIVE];

test("a computer that needs longer than the sound lasts hears every piece, and loads its model once", async (t) => {
  const { record, loads } = storeWith(t, { perSecond: 2.5 });
  assert.deepEqual(numbersIn(saidText(await record([1, 2]))), [1, 2]);
  assert.equal(loads(), 1);
});

test("what the server could not read at End is read once it is back, by itself", async (t) => {
  const cases: Record<string, SlowSpeech> = {
    "it loads": { loadSeconds: 9 },
    "it loads, and its first answer is an error": {
      loadSeconds: 9,
      trouble: [{ number: 2, does: "error", times: 1 }],
    },
    "it dies at the last piece": { trouble: [{ number: 5, does: "die", times: 1 }] },
    "it pauses after dying": {
      trouble: [
        { number: 1, does: "die", times: 2 },
        { number: 2, does: "die", times: 1 },
      ],
    },
  };
  const ends = Object.entries(cases).map(async ([name, settings]) => {
    assert.deepEqual(result(await storeWith(t, settings).record(FIVE)), complete, name);
  });
  await Promise.all(ends);
});

test("a piece that kills the server is given up after three times, named in the minutes, and read by Regenerate", async (t) => {
  const { store, speech, record } = storeWith(t, { trouble: [{ number: 3, does: "die" }] });
  const meeting = await record(FIVE);
  const lacking = "One part of the recording could not be transcribed. Regenerate tries again.";
  assert.deepEqual(result(meeting), ["done", "Numbers", lacking, 1, 2, 4, 5]);
  assert.equal(speech.happened().filter(({ did }) => did === "die").length, 3);

  speech.change({});
  await store.regen(meeting.id);
  await store.queue;
  assert.deepEqual(result(meeting), complete);
});

test("an engine that answers only errors holds no meeting for ever", async (t) => {
  const clock = movedClock();
  const bad = [6, 7, 8, 9, 10, 11, 12, 13];
  const trouble = bad.map((number) => ({ number, does: "error" as const }));
  const { store, record, loads } = storeWith(t, { trouble }, clock);
  void record([...FIVE, ...bad]);
  const meeting = store.cur!;
  // Faster than life, and slow enough for the real server.
  const began = clock.now();
  while (meeting.status !== "done" && clock.now() - began < minutes(20)) {
    await new Promise((done) => setTimeout(done, 10));
    await clock.advance(250);
  }
  const lacking = "8 parts of the recording could not be transcribed. Regenerate tries again.";
  assert.deepEqual(result(meeting), ["done", "Numbers", lacking, ...FIVE]);
  assert.ok(loads() < 10, `the model was loaded ${loads()} times`);
});

test("a short call that began by itself is kept while nobody knows what was said in it", async (t) => {
  const { store, speech, record } = storeWith(t, { trouble: [{ number: 7, does: "error" }] });
  store.on("update", (meeting) => {
    meeting.detect = { auto: true };
  });
  const meeting = await record([7]);
  assert.equal(store.list().length, 1);
  const lacking = "One part of the recording could not be transcribed. Regenerate tries again.";
  assert.deepEqual(result(meeting), ["done", undefined, lacking]);

  speech.change({});
  await store.regen(meeting.id);
  await store.queue;
  assert.deepEqual(result(meeting), ["done", undefined, "Not enough speech for minutes", 7]);
});
