import assert from "node:assert/strict";
import { type TestContext, test } from "node:test";
import { minutes, seconds } from "../../base/testing/moved-clock.ts";
import { mmss } from "../../record/index.ts";
import { aPiece } from "../../record/testing/a-meeting.ts";
import type { Language } from "../../words/language.ts";
import { recordingStore } from "../testing/recording-store.ts";
import { trimInterrupted } from "./trim.ts";
import { createSilenceWatch } from "./watch.ts";
import { hintFor } from "./words.ts";

/** A meeting that records, its watch, and one list of what was done, with the minute and second of each. */
async function watching(t: TestContext, words?: unknown) {
  const { store, clock, meeting } = recordingStore(t);
  let start = clock.now();
  const events: string[] = [];
  const say = (text: string) => events.push(`${mmss((clock.now() - start) / 1000)} ${text}`);
  const reports: Record<string, Record<string, unknown>> = {};
  const shell = { lang: "en" as Language, guest: false, words, changes: 0 };
  const call = { isOn: false, isOver: false, isAway: false };
  const watch = createSilenceWatch({
    meetings: store,
    clock,
    lang: () => shell.lang,
    fetchWords: async () => shell.words,
    endMeeting() {
      say(meeting.silenceEnd?.auto ? "ended by itself" : "ended by the person");
      meeting.status = "transcribing";
      store.save(meeting);
    },
    notify: (kind, ask) => say(ask ? `asked "${ask.title}"` : kind),
    onChange: () => shell.changes++,
    isGuest: () => shell.guest,
    call: () => call,
    log() {},
    report(event, given = {}) {
      reports[event] = given;
    },
  });
  watch.start();
  t.after(watch.stop);
  // Silence counts from the first look on.
  await clock.advance(500);
  start = clock.now();
  /** Time goes on, and with it the recorded seconds. */
  const pass = async (ms: number) => {
    if (!meeting.paused) meeting.elapsed += ms / 1000;
    await clock.advance(ms);
  };
  return { store, clock, meeting, watch, events, reports, shell, call, pass };
}

const ASKED = 'asked "Is the meeting still going?"';

test("nobody speaks: the question after five minutes, the end a minute later, at the last words", async (t) => {
  const { clock, meeting, events, reports, pass } = await watching(t);
  const spoke = clock.now() + seconds(62);
  await pass(seconds(62));
  meeting.segments.push(aPiece({ t0: 55, dur: 5.2, at: spoke, lines: [{ t: 55, text: "That is all." }] }));
  await pass(minutes(7));
  assert.deepEqual(events, [`06:02 ${ASKED}`, "07:02 close", "07:02 ended by itself"]);
  assert.deepEqual(meeting.silenceEnd, {
    auto: true,
    endSec: 61,
    at: spoke,
    hint: "Ended after 5 quiet minutes. Your minutes are on the way.",
    lang: "en",
  });
  assert.equal(meeting.silence, undefined);
  assert.equal(meeting.elapsed, 61, "the silence is no part of the meeting");
  assert.equal(hintFor(meeting, "ar"), "انتهى الاجتماع بعد 5 دقائق من الهدوء. جارٍ إعداد المحضر.");
  assert.deepEqual(reports["meeting.silence_ended"], {
    id: meeting.id,
    quietS: 0,
    floorDb: 0,
    peakDb: 0,
    activeS: 0,
    segments: 1,
    words: 0,
    pending: 0,
    auto: true,
  });
});

test("the room's sound and pieces that may hold words put off the question after a silence", async (t) => {
  type Recording = Awaited<ReturnType<typeof watching>>;
  const cases: [what: string, happens: (r: Recording) => void, asked: string[]][] = [
    ["nothing", () => {}, ["05:00"]],
    ["a piece without words", ({ meeting }) => meeting.segments.push(aPiece()), ["05:00"]],
    [
      "a piece that failed",
      ({ meeting, clock }) => meeting.segments.push(aPiece({ status: "error", at: clock.now() })),
      ["08:00"],
    ],
    [
      "a piece that waits for the engine",
      ({ meeting, clock }) => meeting.segments.push(aPiece({ status: "waiting", at: clock.now() })),
      ["08:00"],
    ],
    [
      "a piece still without its words",
      ({ meeting }) => meeting.segments.push(aPiece({ status: "pending" })),
      [],
    ],
    [
      "the room's sound",
      ({ meeting }) => {
        meeting.mic = { activeS: 4, quietS: 1 };
      },
      ["08:00"],
    ],
    [
      "a pause",
      ({ meeting, clock }) => {
        meeting.paused = { reason: "manual", since: clock.now(), at: 0, keep: true };
      },
      [],
    ],
  ];
  for (const [what, happens, asked] of cases) {
    const recording = await watching(t);
    await recording.pass(minutes(3));
    happens(recording);
    await recording.pass(minutes(5.5));
    const times = recording.events.filter((event) => event.endsWith(ASKED)).map((event) => event.slice(0, 5));
    assert.deepEqual(times, asked, what);
    recording.watch.stop();
  }
});

test("a film after the call puts off no question, which stays up for as long as it plays", async (t) => {
  const { meeting, call, watch, events, pass } = await watching(t);
  /** The last piece of what is heard still waits for its words. */
  const hear = async (forMinutes: number) => {
    meeting.segments = [aPiece({ status: "pending" })];
    for (let i = 0; i < forMinutes * 6; i++) {
      await pass(seconds(10));
      meeting.mic = { activeS: meeting.elapsed, quietS: 0 };
    }
  };
  await hear(10);
  call.isAway = true;
  await hear(30);
  assert.deepEqual(events.splice(0), [`14:50 ${ASKED}`]);
  const shown = watch.view();
  assert.equal(shown?.phase === "asking" && shown.line, "The call is no longer on your screen.");
  watch.keep();
  await hear(14);
  assert.deepEqual(events.splice(0), ["40:00 close"]);
  await hear(3);
  assert.deepEqual(events.splice(0), [`55:00 ${ASKED}`]);
  call.isAway = false;
  await hear(10);
  assert.deepEqual(events.splice(0), ["57:00 close"], "the page is back, and with it the call");
  call.isAway = true;
  await hear(10);
  await pass(minutes(6));
  assert.deepEqual(events, [`71:50 ${ASKED}`, "82:00 close", "82:00 ended by itself"]);
});

test("in a call's break the question waits until somebody speaks, but not for ever", async (t) => {
  const answers = { "60:00 close": true, "96:00 close 96:00 ended by itself": false };
  for (const [then, isSpokenTo] of Object.entries(answers)) {
    const { meeting, call, watch, events, pass } = await watching(t);
    call.isOn = true;
    await pass(minutes(60));
    const shown = watch.view();
    assert.equal(shown?.phase === "asking" && shown.secondsLeft, 60);
    if (isSpokenTo) meeting.mic = { activeS: 4, quietS: 0 };
    await pass(minutes(isSpokenTo ? 3 : 43));
    assert.equal(events.join(" "), `05:00 ${ASKED} ${then}`);
    watch.stop();
  }
});

test("speech during the countdown keeps the meeting, also when its words come late", async (t) => {
  const { clock, meeting, watch, events, reports, pass } = await watching(t);
  await pass(minutes(5) + seconds(50));
  const piece = aPiece({ status: "pending", t0: 345, dur: 4, at: clock.now() });
  meeting.segments.push(piece);
  await pass(seconds(20));
  assert.deepEqual(events, [`05:00 ${ASKED}`], "the end waits for the words");
  Object.assign(piece, { status: "done", lines: [{ t: 345, text: "Still here." }] });
  await pass(500);
  assert.deepEqual(events.splice(0), [`05:00 ${ASKED}`, "06:10 close"]);
  assert.deepEqual(watch.view(), { phase: "welcome", lang: "en", eyebrow: "Welcome back" });
  assert.equal(reports["meeting.silence_kept"]?.via, "voice");
  await pass(seconds(2));
  assert.equal(watch.view(), undefined);

  await pass(minutes(5));
  meeting.segments.push(aPiece({ i: 1, status: "pending" }));
  await pass(minutes(2));
  assert.deepEqual(events, [`10:50 ${ASKED}`, "12:20 close", "12:20 ended by itself"], "but not for ever");
});

test("an answer counts while the question is up; after 'Still going' the next one comes later", async (t) => {
  const { meeting, watch, events, reports, pass } = await watching(t);
  assert.deepEqual([watch.keep(), watch.end()], [false, false]);
  await pass(minutes(5) + seconds(30));
  assert.deepEqual(watch.view(meeting.id), {
    phase: "asking",
    lang: "en",
    title: "Is the meeting still going?",
    line: "We haven't heard anyone for 5 minutes.",
    keep: "Still going",
    end: "It's over, write the minutes",
    secondsLeft: 30,
    fraction: 0.5,
    countdownMs: 60_000,
    elapsedMs: 30_000,
    announce: "Ending in 30 seconds",
    announceStart: "Is the meeting still going? Ending in 60 seconds",
  });
  assert.equal(watch.keep("notification"), true);
  assert.equal(watch.kept(meeting.id), true);
  assert.equal(reports["meeting.silence_kept"]?.via, "notification");
  await pass(minutes(15));
  assert.equal(watch.end(), true);
  assert.deepEqual(events, [
    `05:00 ${ASKED}`,
    "05:30 close",
    `20:30 ${ASKED}`,
    "20:30 close",
    "20:30 ended by the person",
  ]);
  assert.equal(meeting.silenceEnd?.auto, false);
  assert.equal(hintFor(meeting, "en"), undefined);
});

test("a pause closes the question, and paused time is no silence", async (t) => {
  const { clock, meeting, events, pass } = await watching(t);
  await pass(minutes(5.5));
  meeting.paused = { reason: "manual", since: clock.now(), at: 330, keep: true };
  await pass(minutes(30));
  delete meeting.paused;
  await pass(minutes(5) + seconds(1));
  assert.deepEqual(events, [`05:00 ${ASKED}`, "05:30 close", `40:30 ${ASKED}`]);
});

test("a meeting that goes on after hours is not asked at once", async (t) => {
  const { clock, meeting, events, pass } = await watching(t);
  const continuedAt = clock.now();
  meeting.startedAt = continuedAt - minutes(120);
  meeting.segments.push(aPiece({ at: meeting.startedAt, lines: [{ t: 0, text: "Let us break." }] }));
  meeting.recovery = { continuedAt };
  await pass(minutes(5));
  assert.deepEqual(events, [`05:00 ${ASKED}`]);
});

test("a guest is stopped by the five minutes, not by a question", async (t) => {
  const { shell, events, pass } = await watching(t);
  shell.guest = true;
  await pass(minutes(6));
  assert.deepEqual(events, []);
});

test("the question speaks the interface's language, in the server's words where they can be shown", async (t) => {
  const copy = { question: "هل أنتم لسه معانا؟", cta: "x".repeat(50), helper: "  Quiet here.  ", skip: 7 };
  const { watch, shell, pass } = await watching(t, { step: "silenceCheck", copy });
  await pass(minutes(5));
  const shown = () => {
    const view = watch.view();
    return view?.phase === "asking" && [view.title, view.line, view.keep, view.end];
  };
  assert.deepEqual(shown(), [
    "Is the meeting still going?",
    "Quiet here.",
    "x".repeat(40),
    "It's over, write the minutes",
  ]);
  shell.lang = "ar";
  shell.words = undefined;
  await pass(seconds(1));
  assert.deepEqual(shown(), [
    "هل ما زال الاجتماع مستمرًا؟",
    "لم نسمع أحدًا منذ 5 دقائق.",
    "استمرار الاجتماع",
    "إنهاء وإعداد المحضر",
  ]);
});

test("End pressed while the question is up leaves nothing to cut, also after a crash before the minutes", async (t) => {
  const { store, meeting, pass } = await watching(t);
  await pass(minutes(5.5));
  assert.equal(meeting.silence?.asking, true);
  meeting.status = "transcribing";
  await pass(seconds(1));
  meeting.status = "interrupted";
  store.save(meeting);
  assert.deepEqual([trimInterrupted(store), meeting.elapsed, meeting.silenceEnd], [[], 331, undefined]);
});

test("a crash while the question was up ends the meeting at its last words, at the next launch", async (t) => {
  const { store, meeting, pass, watch } = await watching(t);
  meeting.segments.push(
    aPiece({ t0: 10, dur: 2.4, lines: [{ t: 10, text: "Bye." }], at: meeting.startedAt }),
  );
  await pass(minutes(5));
  watch.stop();
  assert.equal(meeting.silence?.endSec, 12.4);
  meeting.status = "interrupted";
  store.save(meeting);
  assert.deepEqual(trimInterrupted(store), [meeting.id]);
  assert.deepEqual([meeting.elapsed, meeting.silence, meeting.silenceEnd?.relaunch], [13, undefined, true]);
  assert.deepEqual(trimInterrupted(store), []);
});
