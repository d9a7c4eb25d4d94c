import assert from "node:assert/strict";
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { fileURLToPath } from "node:url";
import { minutes, seconds, settle } from "../base/testing/moved-clock.ts";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { wavOf } from "../base/wav.ts";
import { transcriptLines } from "../minutes/index.ts";
import { type MeetingRecord, transcriptText } from "../record/index.ts";
import { aMeeting, aPiece } from "../record/testing/a-meeting.ts";
import { continueMeeting } from "./continue-meeting.ts";
import { createRecovery } from "./recovery.ts";
import { ended } from "./testing/ended.ts";
import { pipeline, sound, testStore } from "./testing/test-store.ts";
import { canFinish, finishAll } from "./unfinished.ts";

type Made = ReturnType<typeof testStore>;

function recoveryOf(
  { store, clock, logged }: Pick<Made, "store" | "clock" | "logged">,
  capture = async () => true,
  isShown = (_: Pick<MeetingRecord, "server">) => true,
) {
  const log = (ev: string, fields = {}) => logged.push({ ev, ...fields });
  return createRecovery({
    meetings: store,
    now: clock.now,
    log,
    continueRecording: (meeting) =>
      continueMeeting(store, meeting, { capture, captureStartMs: seconds(60), log }),
    isShown,
    onChange() {},
  });
}

/** A meeting as the last run left it. */
function left(
  { store }: Made,
  id: string,
  fields: Partial<MeetingRecord> = {},
  isRecordedHere = true,
): MeetingRecord {
  const startedAt = store.options.clock.now() - minutes(30);
  const meeting = aMeeting({
    id,
    title: id,
    status: "interrupted",
    lastSeg: false,
    startedAt,
    elapsed: 60,
    ...fields,
  });
  mkdirSync(join(store.dir(id), isRecordedHere ? "segments" : ""), { recursive: true });
  store.save(meeting);
  return meeting;
}

const gap = { pause: { seconds: 60, reason: "manual" } } as const;

test("a recording that was killed is offered with all its text, goes on, and ends as one meeting", async (t) => {
  const home = tempFolder(t);
  const file = fileURLToPath(new URL("./testing/killed-recording.ts", import.meta.url));
  const child = spawn(process.execPath, ["--import", "tsx", file, home], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  await once(child.stdout, "data");
  child.kill("SIGKILL");
  await once(child, "exit");

  const summarizer = async () => '{"title":"Six and one"}';
  const made = testStore(t, { home, summarizer, createLive: () => pipeline(() => "and the last one") });
  const { store, clock } = made;
  await clock.advance(minutes(5));
  const recovery = recoveryOf(made);
  const [offer] = recovery.list();
  assert.deepEqual(
    [offer?.phase, offer?.resumable, offer?.elapsed, offer?.pending, offer?.total],
    ["offer", true, 18, 0, 6],
  );

  assert.deepEqual(await recovery.continue(offer!.id), { ok: true });
  const meeting = store.cur!;
  store.segment(meeting.segments.length, sound(3), 18, true, 21);
  await ended(store);
  const said = [1, 2, 3, 4, 5, 6].map((n) => `This is sentence ${n}`);
  const lines = transcriptLines(meeting).map((line) => line.replace(/^.*?\d\d:\d\d\S*\s*/, ""));
  assert.equal(lines.length, 8);
  for (const text of said)
    assert.ok(
      lines.some((line) => line.includes(text)),
      text,
    );
  assert.match(lines[6]!, /Paused · 5 min/);
  assert.match(lines[7]!, /and the last one/);
  assert.deepEqual([meeting.status, meeting.title, meeting.elapsed], ["done", "Six and one", 21]);
  assert.deepEqual(recovery.list(), []);
});

test("a meeting that was cut off waits for its own owner", async (t) => {
  const made = testStore(t);
  left(made, "a", { segments: [aPiece({ status: "pending" })], server: { user: "Sarah" } });
  let here = "Noor";
  const recovery = recoveryOf(made, undefined, ({ server }) => server?.user === here);
  const refused = { ok: false, reason: "not_offered" };
  assert.deepEqual(recovery.list(), []);
  assert.deepEqual([await recovery.continue("a"), recovery.end("a")], [refused, refused]);
  here = "Sarah";
  assert.equal(recovery.list().length, 1);
  assert.deepEqual(await recovery.continue("a"), { ok: true });
});

test("a piece that came although capture never answered stands in the text once", async (t) => {
  const made = testStore(t, { createLive: () => pipeline(() => "We launch in March after all") });
  const { store, clock } = made;
  const meeting = left(made, "a", { segments: [aPiece({ lines: [{ t: 0, text: "Before the crash" }] })] });
  const continued = recoveryOf(made, () => new Promise(() => {})).continue("a");
  await settle();
  store.segment(meeting.segments.length, sound(3), 60, false);
  await clock.advance(seconds(61));
  assert.deepEqual(await continued, { ok: false, reason: "capture" });
  await store.resume("a");
  await ended(store);
  assert.equal(transcriptText(meeting).split("We launch in March").length, 2);
});

test("after a crash a recording waits for an answer, an ended meeting is finished unasked, and an old one is left alone", (t) => {
  const pieces = [aPiece({ status: "pending" })];
  const weekAndDay = 8 * 24 * minutes(60);
  const cases: [string, Partial<MeetingRecord>, boolean, string][] = [
    // what was left, recorded here → offered, finished unasked, may be finished
    ["still recording", { segments: pieces }, true, "offered finished button"],
    ["End was pressed", { segments: pieces, lastSeg: true }, true, "finished button"],
    [
      "stopped by the application",
      { segments: pieces, detect: { auto: true, endedBy: "call" } },
      true,
      "finished button",
    ],
    ["nothing saved", {}, true, ""],
    ["only a pause", { segments: [aPiece(gap)] }, true, "button"],
    ["an opened document", { segments: pieces }, false, ""],
    ["the account's copy", { segments: pieces, remote: true }, true, ""],
    ["eight days old", { segments: pieces, startedAt: -8 }, true, "offered button"],
    [
      "without a start",
      { segments: pieces, startedAt: undefined as unknown as number },
      true,
      "offered button",
    ],
    ["already done", { segments: pieces, status: "done" }, true, ""],
  ];
  for (const [name, fields, isHere, expected] of cases) {
    const made = testStore(t);
    const { store, clock } = made;
    const startedAt = fields.startedAt === -8 ? { startedAt: clock.now() - weekAndDay } : {};
    const meeting = left(made, "a", { ...fields, ...startedAt }, isHere);
    const offered = recoveryOf(made).awaitsAnswer(meeting);
    const button = canFinish(store, meeting);
    const finished = finishAll(store, { now: clock.now(), log() {} }).length > 0;
    const all = [offered && "offered", finished && "finished", button && "button"];
    assert.equal(all.filter(Boolean).join(" "), expected, name);
  }
});

test("a file of sound counts as saved, and a meeting that waits for the person's answer isn't finished unasked", async (t) => {
  const made = testStore(t);
  left(made, "a");
  writeFileSync(join(made.store.dir("a"), "segments", "seg-0000.wav"), "");
  left(made, "b", { segments: [aPiece()], lastSeg: true });
  const recovery = recoveryOf(made);
  const skip = recovery.awaitsAnswer;
  assert.deepEqual(finishAll(made.store, { now: made.clock.now(), log() {}, skip }), ["b"]);
  await settle();
  await ended(made.store);
  assert.equal(made.store.load("b").status, "done");
});

test("sound that reached the disk when its record did not is taken up at the next start", async (t) => {
  const first = testStore(t, { createLive: () => pipeline(() => "This was saved") });
  const { id } = first.store.start();
  first.store.segment(0, sound(3), 1, false, 4);
  await settle();
  writeFileSync(join(first.store.dir(id), "segments", "seg-0001.wav"), wavOf(sound(2)));
  mkdirSync(join(first.home, "spool", id), { recursive: true });
  writeFileSync(join(first.home, "spool", id, "seg-0002.wav"), wavOf(sound(1)));
  const { store } = testStore(t, { home: first.home, createLive: () => pipeline(() => "This was not") });
  await store.regen(id);
  await ended(store);
  assert.equal(
    transcriptText(store.load(id)),
    "[00:01] This was saved\n[00:04] This was not\n[00:06] This was not",
  );
});

test("Continue is refused when it comes too late, while another meeting is at work, or without an offer", async (t) => {
  const made = testStore(t);
  const { store, clock } = made;
  const recovery = recoveryOf(made);
  left(made, "a", { segments: [aPiece({ at: clock.now() })] });
  assert.deepEqual(await recovery.continue("nobody"), { ok: false, reason: "not_offered" });
  const current = store.start();
  assert.deepEqual(await recovery.continue("a"), { ok: false, reason: "busy" });
  store.discard(true);
  assert.equal(current.dropped, true);
  await clock.advance(minutes(180));
  assert.equal(recovery.list()[0]?.resumable, true);
  await clock.advance(1);
  assert.deepEqual(await recovery.continue("a"), { ok: false, reason: "too_old" });
  assert.equal(recovery.list()[0]?.resumable, false);
});

test("without capture the meeting is put back as it was, and offered again", async (t) => {
  const captures: [string, () => Promise<boolean>][] = [
    ["refused", async () => false],
    ["failed", () => Promise.reject(new Error("no page"))],
    ["never answered", () => new Promise<boolean>(() => {})],
  ];
  for (const [name, capture] of captures) {
    const made = testStore(t);
    const { store, clock } = made;
    const meeting = left(made, "a", {
      segments: [aPiece()],
      stoppedAfterRelaunch: { at: 40 },
      silence: { asking: true, deadline: 0, lastSpeechAt: 0, endSec: 50, hint: "", lang: "en" },
      silenceEnd: { at: 50, auto: true, endSec: 50, lang: "en" },
    });
    const before = structuredClone(meeting);
    const recovery = recoveryOf(made, capture);
    const answer = recovery.continue("a");
    assert.deepEqual(
      [meeting.status, meeting.silence, meeting.silenceEnd, store.active()],
      ["recording", undefined, undefined, true],
      name,
    );
    await clock.advance(seconds(60));
    assert.deepEqual(await answer, { ok: false, reason: "capture" }, name);
    assert.deepEqual([meeting, store.cur, store.engineUsers.size], [before, null, 0], name);
    assert.equal(recovery.list()[0]?.stoppedAt, 40, name);
  }
});

test("ended from the capsule, the meeting shows as being finished until it is", async (t) => {
  let hear = (_text: string) => {};
  const made = testStore(t, { createLive: () => pipeline(() => new Promise((resolve) => (hear = resolve))) });
  const recovery = recoveryOf(made);
  const meeting = left(made, "a");
  writeFileSync(
    join(made.store.dir("a"), "segments", "seg-0000.wav"),
    `${" ".repeat(36)}data    ${"x".repeat(9000)}`,
  );
  assert.deepEqual(recovery.end("a"), { ok: true });
  assert.deepEqual(recovery.end("a"), { ok: false, reason: "not_offered" });
  await settle();
  const [row] = recovery.list();
  assert.deepEqual([row?.phase, row?.pending, row?.total], ["finishing", 1, 1]);
  hear("");
  await ended(made.store);
  assert.deepEqual([meeting.status, recovery.list()], ["done", []]);
  assert.ok(made.store.askedFor.has("a"), "its minutes are announced, however old it is");
});

test("an end that failed for want of a connection is tried again, after the eleventh time once an hour", async (t) => {
  const made = testStore(t, { summarizer: async () => '{"title":"Plan"}' });
  const { store } = made;
  const text = "We launch in March, and Sara writes the plan until Monday morning";
  const segments = [aPiece({ lines: [{ t: 0, text }] })];
  const retry = (code: string, n: number, ago = 0) =>
    ({ status: "done", segments, finishRetry: { code, n, at: store.options.clock.now() - ago } }) as const;
  left(made, "a", retry("network", 11));
  left(made, "b", retry("network", 12, minutes(59)));
  left(made, "c", retry("server", 1));
  left(made, "d", { ...retry("timeout", 1), pending: "cloud" });
  const recovery = recoveryOf(made);
  assert.deepEqual(recovery.retryFinishes(), ["a"]);
  assert.deepEqual(recovery.retryFinishes(), []);
  assert.deepEqual(
    recovery.list().map((row) => [row.id, row.phase]),
    [["a", "finishing"]],
  );
  await ended(store);
  await settle();
  assert.deepEqual([store.load("a").summary?.title, recovery.list()], ["Plan", []]);
  store.load("b").finishRetry!.at -= minutes(1);
  assert.deepEqual(recovery.retryFinishes(), ["b"]);
});

test("an end that is tried again shows as being finished until its minutes are there, also when sound is read first", async (t) => {
  let hear = (_text: string) => {};
  const made = testStore(t, {
    createLive: () => pipeline(() => new Promise((resolve) => (hear = resolve))),
    summarizer: async () => '{"title":"Plan"}',
  });
  const file = join(made.store.dir("a"), "segments", "seg-0001.wav");
  left(made, "a", {
    status: "done",
    segments: [
      aPiece({
        lines: [{ t: 0, text: "We launch in March, and Sara writes the plan until Monday morning" }],
      }),
      aPiece({ i: 1, t0: 5, status: "error", file }),
    ],
    finishRetry: { code: "network", n: 1, at: 0 },
  });
  writeFileSync(file, wavOf(sound(3)));
  const recovery = recoveryOf(made);
  recovery.retryFinishes();
  await settle(20);
  assert.equal(recovery.list()[0]?.phase, "finishing");
  hear("and the last one");
  await ended(made.store);
  await settle();
  assert.deepEqual([made.store.load("a").summary?.title, recovery.list()], ["Plan", []]);
});
