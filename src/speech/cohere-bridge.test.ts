/*
 * Checks how a model that holds one language at a time is offered as one engine per language, and
 * how its sample clip is read. The first test runs in real time, from whisper's answer through
 * `askCohere` and the bridge to a dictation service started here. The second uses a moved clock
 * and calls settled by hand, so that each limit is met to the millisecond.
 */
import assert from "node:assert/strict";
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { test } from "node:test";
import { startDictation } from "../../dev/dictation/start-dictation.ts";
import { systemClock } from "../base/clock.ts";
import { movedClock, seconds, settle } from "../base/testing/moved-clock.ts";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { until } from "../base/testing/until.ts";
import { wavOf } from "../base/wav.ts";
import { NoAnswer } from "../base/within.ts";
import { askCohere } from "./ask-cohere.ts";
import { bridgeCohere } from "./cohere-bridge.ts";
import { createLanguageRules } from "./language-rules.ts";
import { createOwnerTools } from "./owner-tools.ts";
import { sampleClip } from "./sample-clip.ts";

/**
 * Four seconds at 32,000 bytes a second, which the bridge gives 2500 + 300 * 4 = 3700 ms to
 * answer.
 */
const piece = { pcm: new Uint8Array(4 * 32_000), dur: 4 };

test("a meeting that drifts into English gets the model's English after five pieces, and none waits for it", async (t) => {
  const home = tempFolder(t);
  const CHANGE_MS = 1500;
  const said: Record<string, string> = { ar: "نبدأ الاجتماع بالميزانية", en: "Let us go on in English" };
  const hear = (_file: string, lang: string) => said[lang]!;
  const dictation = await startDictation({ home, hear, changeMs: CHANGE_MS });
  t.after(() => dictation.stop());
  const rules = createLanguageRules({ env: {}, home });
  const events: string[] = [];
  const log = ({ ev, to, lang }: Record<string, unknown>) => events.push([ev, to ?? lang].join(" "));
  const tools = createOwnerTools({ rules, env: {}, home, log });
  const { engines, loadedLang } = bridgeCohere({
    transcribe: async (_piece, lang) => (await tools.cohereLang("piece.wav", lang)).text,
    isUp: () => true,
    langs: ["ar", "en"],
    clock: systemClock,
    log,
  });
  let slowest = 0;
  const say = async (lang: string) => {
    const began = performance.now();
    const heard = { lang, p: 0.9, text: said[lang]!, lines: [{ t: 0, text: said[lang]! }] };
    const how = { engines, accepted: ["ar", "en"], log };
    const answer = await askCohere(piece, heard, { lang, sure: true }, how);
    if (loadedLang()) slowest = Math.max(slowest, performance.now() - began);
    return "why" in answer ? answer.why : answer.result.text;
  };
  // The first piece finds the model without a language.
  assert.equal(await say("ar"), said.ar);
  // The first call may include loading the language, so its time doesn't count.
  slowest = 0;
  assert.equal(await say("ar"), said.ar);
  const drifting = [];
  // With the fifth English piece the window holds one ar and five en, which reaches `NEED`, and
  // the change starts in the background. The sixth finds the model parked. None of the six is read
  // by it.
  for (let n = 0; n < 6; n++) drifting.push(await say("en"));
  assert.deepEqual(drifting, Array(6).fill("cohere-other-language"));
  assert.ok(slowest < CHANGE_MS / 2, `a piece took ${slowest} ms`);
  await until(() => loadedLang() === "en", "the change to English");
  assert.equal(await say("en"), said.en);
  assert.deepEqual(events, ["live-bridge-switch en", "live-bridge-back en"]);
  // A single sentence in the other language changes nothing.
  assert.equal(await say("ar"), "cohere-other-language");
  // One Arabic vote among the last six pieces is far below five, so English is still loaded.
  assert.equal(await say("en"), said.en);
});

test("after a slow answer nothing is asked until it has come, and after three failures nothing for a minute", async () => {
  const clock = movedClock();
  const calls: { lang: string; answer(text: string): void; fail(): void }[] = [];
  const { engines, loadedLang } = bridgeCohere({
    transcribe: (_piece, lang) =>
      new Promise((answer, reject) => calls.push({ lang, answer, fail: () => reject(new Error("broken")) })),
    isUp: () => true,
    langs: ["ar", "en"],
    clock,
    log() {},
  });
  const { ar, en } = engines as Record<"ar" | "en", NonNullable<(typeof engines)[string]>>;
  const ready = () => [ar.ready(), en.ready()];
  assert.deepEqual(ready(), [true, true]);

  // The expectation is attached before the clock moves, so the rejection is handled when it comes.
  // This call is already in flight when English is asked for, which is refused before anything is
  // sent.
  const slow = assert.rejects(ar.call(piece), NoAnswer);
  await assert.rejects(en.call(piece), /busy in the other language/);
  // One millisecond before the limit both engines are still ready: a call in flight doesn't park
  // the model, only a late one does.
  await clock.advance(3699);
  assert.deepEqual(ready(), [true, true]);
  await clock.advance(1);
  await slow;
  assert.deepEqual(ready(), [false, false]);
  // The late text reaches no caller, but it tells which language is loaded, and it ends the
  // parking.
  calls[0]!.answer("late");
  await settle();
  assert.deepEqual([loadedLang(), ...ready()], ["ar", true, false]);

  // The late answer set the error count to zero, so the cooldown starts at the third failure from
  // here.
  for (const isReady of [true, true, false]) {
    const failed = assert.rejects(ar.call(piece), /broken/);
    calls.at(-1)!.fail();
    await failed;
    assert.equal(ar.ready(), isReady);
  }
  await clock.advance(seconds(59));
  assert.equal(ar.ready(), false);
  await clock.advance(seconds(1));
  assert.equal(ar.ready(), true);
});

test("the model's sample recording serves as a clip only in the engine's own form", (t) => {
  const home = tempFolder(t);
  assert.equal(sampleClip(home), undefined);
  const file = join(home, ".cache/openwhispr/parakeet-models/cohere-transcribe-03-2026/test_wavs/en.wav");
  mkdirSync(dirname(file), { recursive: true });
  // The values repeat every 251 bytes, so a clip that began inside the header wouldn't match.
  const sound = Uint8Array.from({ length: 100_000 }, (_byte, i) => i % 251);
  const wav = wavOf(sound);
  writeFileSync(file, wav);
  assert.deepEqual(sampleClip(home), sound.subarray(0, 96_000));
  // In a WAV header byte 22 holds the channel count, byte 24 begins the sample rate and byte 34
  // holds the bits per sample. One wrong value is enough to refuse the file.
  for (const [place, value] of [
    [22, 2],
    [24, 44],
    [34, 8],
  ] as const) {
    const other = Buffer.from(wav);
    other[place] = value;
    writeFileSync(file, other);
    assert.equal(sampleClip(home), undefined);
  }
});
