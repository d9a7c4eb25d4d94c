/*
 * Follows pieces of sound through the whole path: whisper, the second engine, the older path and
 * the maker's server. Each test builds its pipeline around an engine whose answers or failures are
 * set by `play`, and compares the result and the `why` that tells how it came about. Time is moved
 * by hand, so waits of seconds or minutes are checked at their exact ends. An engine must have
 * started before a test counts on its answers.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { movedClock, seconds } from "../base/testing/moved-clock.ts";
import { NoAnswer } from "../base/within.ts";
import { createLanguageRules } from "./language-rules.ts";
import { LiveStt, type LiveSttOptions } from "./live-stt.ts";
import { createSpeechHooks } from "./speech-hooks.ts";
import { heard, type OddPart, oddEngine, started } from "./testing/odd-engine.ts";
import type { LanguageEngine, ServerPlan, SpeechResult } from "./types.ts";

const piece = { pcm: new Uint8Array(4 * 32_000), dur: 4, file: "/meetings/one/segments/seg-0000.wav" };
const MORNING = { says: { auto: heard("en", 0.9, "Good morning everyone, let us begin") } };

/**
 * Builds a pipeline with its own clock, hooks and rules. `options` are spread last, so a test can
 * replace the engine, or take it away with `whisper: undefined`. `lock` fixes the language for the
 * whole pipeline.
 */
function pipeline(
  t: { after(run: () => void): void },
  part: OddPart,
  options: Partial<LiveSttOptions> = {},
  lock?: string,
) {
  const clock = movedClock();
  const { engine, events, play } = oddEngine(t, clock, part);
  const hooks = createSpeechHooks();
  const languages = createLanguageRules({ env: {}, home: "/nowhere" });
  languages.setLang(lock);
  // Only the event names are kept, in the same list as the engine's own events.
  const log: LiveSttOptions["log"] = ({ ev }) => events.push(ev);
  const live = new LiveStt({ clock, log, languages, hooks, whisper: engine, ...options });
  t.after(() => live.stop());
  return { live, clock, engine, events, play, hooks };
}

test("a piece taken for a language that nobody speaks here is heard again, and a sentence in a loop is dropped", async (t) => {
  const LOOP = "شكرا لكم على المشاهدة ولا تنسوا الاشتراك";
  const TURKISH = "Bu toplantıda web sitesini konuştuk";
  type Case = { says: { auto: unknown; ar?: unknown; en?: unknown }; lock?: string; fast?: boolean };
  // With ar and en accepted, an answer in fa is asked for once more in the picked language, and
  // the first text stays if the second holds no speech. Under a lock the result carries the locked
  // language, even where whisper names another. A text said three times in an unknown language is
  // dropped, said twice it is kept, and in a known language even three times is kept.
  const cases: [string, Case, lang: string, text: string, why: string][] = [
    ["sure", { says: { auto: heard("en", 0.9, "Good morning") } }, "en", "Good morning", "whisper-only"],
    ["behind", { says: MORNING.says, fast: true }, "en", "Good morning everyone, let us begin", "behind"],
    [
      "Arabic taken for Persian",
      { says: { auto: heard("fa", 0.9, "صباح الخیر"), ar: heard("fa", 0.9, "صباح الخير") } },
      "ar",
      "صباح الخير",
      "whisper-only",
    ],
    [
      "the second answer is silent",
      { says: { auto: heard("fa", 0.9, "صباح الخیر"), ar: heard("ar", 1) } },
      "ar",
      "صباح الخیر",
      "whisper-only",
    ],
    [
      "locked",
      { says: { auto: {}, en: heard("cy", 0.9, "Good morning") }, lock: "en" },
      "en",
      "Good morning",
      "whisper-only",
    ],
    ["silence", { says: { auto: heard("en", 0.9, "[BLANK_AUDIO]", "...") } }, "", "", "no-speech"],
    ["a loop", { says: { auto: heard("tr", 0.58, LOOP, `${LOOP}.`, LOOP) } }, "", "", "loop-dropped"],
    [
      "said twice",
      { says: { auto: heard("tr", 0.58, TURKISH, TURKISH) } },
      "en",
      `${TURKISH} ${TURKISH}`,
      "whisper-only",
    ],
    [
      "a chant in a known language",
      { says: { auto: heard("ar", 0.7, LOOP, LOOP, LOOP) } },
      "ar",
      `${LOOP} ${LOOP} ${LOOP}`,
      "whisper-only",
    ],
  ];
  const { live, clock, engine, play, hooks } = pipeline(t, MORNING);
  // Shares the engine of the first pipeline, so one `play` sets the answers for both. Its hooks
  // are its own, so `dropped` sees the unlocked pipeline only.
  const locked = pipeline(t, MORNING, { whisper: engine }, "en").live;
  const dropped: unknown[] = [];
  hooks.setDiagHook((event, fields, level) => dropped.push([event, fields, level]));
  assert.ok(await started(engine, clock));
  for (const [name, { says, lock, fast = false }, lang, text, why] of cases) {
    play({ says });
    const result = await (lock ? locked : live).transcribe(piece, { fast });
    const { lines, ...rest } = result;
    assert.deepEqual(rest, { lang, text, engine: "whisper-warm", why }, name);
    assert.equal(lines.map((line) => line.text).join(" "), text, name);
  }
  // Exactly one case is reported: three copies, and 4 s of sound as 4000 ms. The fields hold no
  // words of the transcript.
  assert.deepEqual(dropped, [
    ["speech.loop_dropped", { code: "unsure_lang", count: 3, lang: "tr", ms: 4000 }, "info"],
  ]);
});

test("a piece waits 6 s for a starting engine, then takes the older path, as does one at which the engine died", async (t) => {
  const older: SpeechResult = { lang: "en", lines: [{ t: 0, text: "Hello" }], engine: "whisper-cli" };
  const { live, clock, engine, play } = pipeline(t, { silent: true }, { legacy: async () => older });
  let result: SpeechResult | undefined;
  // Not awaited, because the answer can't come before the clock is moved below.
  live.transcribe(piece).then((answer) => {
    result = answer;
  });
  // `BOOT_WAIT_MS` is 6000: one millisecond earlier the piece still waits, and at the limit it
  // goes to `legacy` with the reason added.
  await clock.advance(5999);
  assert.equal(result, undefined);
  await clock.advance(1);
  assert.deepEqual(result, { ...older, why: "whisper-loading" });

  // This engine does start and is lost during the call, so the reason is "whisper-lost" and no
  // longer "whisper-loading".
  play({ dies: true });
  assert.ok(await started(engine, clock));
  assert.deepEqual(await live.transcribe(piece), { ...older, why: "whisper-lost" });
});

test("without any engine a piece fails and says why", async (t) => {
  // With neither whisper nor `legacy` the piece can't be read at all, and the reason becomes part
  // of the error.
  const { live } = pipeline(t, MORNING, { whisper: undefined });
  await assert.rejects(live.transcribe(piece), {
    message: "no speech engine is available (whisper-missing)",
  });
  assert.equal(await live.hold(), false);
});

test("the maker's server hears a piece before or after this computer, and later gets what was read here", async (t) => {
  const local: SpeechResult = { lang: "en", lines: [], engine: "whisper-cli" };
  const sent: SpeechResult = { lang: "ar", lines: [], engine: "server" };
  type Case = { first: boolean; answers: boolean; localWorks: boolean };
  // Each row lists the steps and then the engine of the result. The server is asked once at most:
  // if it fails first and this computer fails too, the piece fails. `owe` follows only a piece
  // that was read here.
  const cases: [Case, string[]][] = [
    [{ first: true, answers: true, localWorks: true }, ["send", "server"]],
    [{ first: true, answers: false, localWorks: true }, ["send", "local", "owe", "whisper-cli"]],
    [{ first: true, answers: false, localWorks: false }, ["send", "local", "failed"]],
    [{ first: false, answers: true, localWorks: true }, ["local", "owe", "whisper-cli"]],
    [{ first: false, answers: true, localWorks: false }, ["local", "send", "server"]],
  ];
  for (const [{ first, answers, localWorks }, wanted] of cases) {
    const road: string[] = [];
    const legacy = async () => {
      road.push("local");
      if (!localWorks) throw new Error("no model");
      return local;
    };
    const plan: ServerPlan = {
      first,
      send: async () => {
        road.push("send");
        if (!answers) throw new Error("offline");
        return sent;
      },
      // It throws each time, which shows that a debt that can't be noted never costs the text
      // already read.
      owe: () => {
        road.push("owe");
        throw new Error("no such meeting");
      },
    };
    const { live, hooks } = pipeline(t, MORNING, { whisper: undefined, legacy });
    hooks.setServerHook({ plan: () => plan });
    const result = await live.transcribe(piece).catch(() => undefined);
    road.push(result?.engine ?? "failed");
    assert.deepEqual(road, wanted);
  }
});

test("Cohere's text is taken where it holds the language, answers in time and reads like speech", async (t) => {
  // An engine that gives one fixed text or error. `ready` set to false stands for a model that has
  // the other language loaded.
  const says = (text: string | Error, ready = true): LanguageEngine => ({
    installed: () => true,
    ready: () => ready,
    ensure: () => false,
    call: async () => {
      if (text instanceof Error) throw text;
      return text;
    },
  });
  const sure = heard("en", 0.9, "The plan is ready");
  const unsure = heard("en", 0.3, "The plan is ready");
  // Whisper's text is the fallback in every refusal, and `why` names the cause. "..." holds no
  // letter or digit, so it counts as empty. Arabic words from the English engine read as
  // implausible. In the last row whisper is unsure at 0.3, and the Arabic text wins over "zzz".
  const cases: [unknown, Record<string, LanguageEngine>, engine: string, lang: string, why: string][] = [
    [sure, { en: says("The plan is ready now") }, "cohere", "en", ""],
    [sure, { ar: says("الخطة جاهزة") }, "whisper-warm", "en", "cohere-missing"],
    [sure, { en: says("", false) }, "whisper-warm", "en", "cohere-other-language"],
    [sure, { en: says("...") }, "whisper-warm", "en", "cohere-empty"],
    [sure, { en: says(new NoAnswer("late")) }, "whisper-warm", "en", "cohere-slow"],
    [sure, { en: says(new Error("bridge")) }, "whisper-warm", "en", "cohere-failed"],
    [sure, { en: says("خطة خطة خطة") }, "whisper-warm", "en", "cohere-implausible"],
    [unsure, { en: says("zzz"), ar: says("الخطة جاهزة الآن") }, "cohere", "ar", "unsure-lang"],
  ];
  const { clock, engine: whisper, play } = pipeline(t, MORNING);
  assert.ok(await started(whisper, clock));
  for (const [answer, cohere, by, lang, why] of cases) {
    play({ says: { auto: answer } });
    // The second engines are given at construction, so each row needs a new pipeline; the whisper
    // engine is started once and shared.
    const { live } = pipeline(t, MORNING, { whisper, cohere, cohereOn: () => true });
    const result = await live.transcribe(piece);
    assert.deepEqual([result.engine, result.lang, result.why], [by, lang, why]);
  }
});

test("the engine stays while a meeting holds it, is kept warm, and goes 2 minutes after the last", async (t) => {
  const { live, clock, engine, events, hooks } = pipeline(t, MORNING);
  live.hold();
  assert.ok(await started(engine, clock));
  // The text is longer than 20 characters, so `hear` passes the piece on as sound that can keep
  // the engine warm.
  await live.transcribe(piece);

  const spoke = clock.now();
  while (!events.includes("live-keepalive")) {
    await clock.advance(seconds(1));
    // Moving the clock takes hardly any real time, so a short real pause lets work outside it get
    // done.
    await new Promise((done) => setTimeout(done, 5));
  }
  assert.ok(clock.now() - spoke >= seconds(60));

  live.release();
  await clock.advance(seconds(119));
  // The second hold comes 119 s after the release. One more second would complete the 2 minutes,
  // yet the engine must still answer.
  await live.hold();
  await clock.advance(seconds(1));
  assert.equal((await live.transcribe(piece)).lang, "en", "a second meeting took it over");

  let answer = () => {};
  // The plan stays open until `answer` is called, which keeps the piece on its way for as long as
  // the test needs. It then resolves to no plan, and the piece is read here.
  hooks.setServerHook({
    plan: () =>
      new Promise((done) => {
        answer = () => done(undefined);
      }),
  });
  const last = live.transcribe(piece);
  // The last hold goes while the piece is still under way, so 120 s pass without the engine being
  // stopped.
  live.release();
  await clock.advance(seconds(120));
  assert.ok(engine.ready(), "a piece was still on its way");
  answer();
  await last;
  // Once the piece is done, another full 2 minutes are enough for the engine to go.
  await clock.advance(seconds(120));
  assert.equal(engine.state, "off");
});
