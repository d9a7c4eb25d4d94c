import assert from "node:assert/strict";
import nodeFs, { appendFileSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { type TestContext, test } from "node:test";
import { minutes, seconds, settle } from "../base/testing/moved-clock.ts";
import { type FileSystem, scan, silentFrame } from "./adts-stream.ts";
import type { TapChunk, TapStart } from "./page-answers.ts";
import { aacFrames, decodedSamples } from "./testing/aac-frames.ts";
import { recordingStore } from "./testing/recording-store.ts";
import { createRecorder, filesOf } from "./whole-recording.ts";

const RATE = 48_000;
const framesIn = (secs: number) => Math.round((secs * RATE) / 1024);
const sound = aacFrames(20, RATE);

/** A meeting, and a recorder page whose encoder has a frame ready for every 1024 samples that have gone by. */
function recording(t: TestContext) {
  const { store, clock, meeting } = recordingStore(t);
  const folder = store.dir(meeting.id);
  const files = filesOf(folder);
  const notes: string[] = [];
  let lastRun = 0;
  const page = {
    start: async (): Promise<TapStart> => ({ ok: true, rate: RATE, startSec: 0 }),
    stop: undefined as undefined | (() => Promise<TapChunk | undefined>),
    err: undefined as string | undefined,
  };
  /** The recorder of a new run of the application; an earlier run is killed, and its timers are gone with it. */
  function recorder({ wanted = true, fs }: { wanted?: boolean; fs?: FileSystem } = {}) {
    let begun = 0;
    let taken = 0;
    const run = ++lastRun;
    const drain = async (): Promise<TapChunk> => {
      const ready = Math.floor(((clock.now() - begun) / 1000) * (RATE / 1024));
      const frames: Buffer[] = [];
      while (taken < ready) frames.push(sound[taken++ % sound.length]!);
      return { b64: Buffer.concat(frames).toString("base64"), err: page.err };
    };
    return createRecorder({
      page: {
        async startTap() {
          begun = clock.now();
          return page.start();
        },
        drainTap: drain,
        stopTap: async () => (page.stop ?? drain)(),
      },
      dirOf: (id) => store.dir(id),
      wanted: () => wanted,
      note: (event, fields, level) => notes.push(`${level} ${event} ${Object.values(fields).join(" ")}`),
      clock: {
        ...clock,
        setInterval: (tick, ms) => clock.setInterval(() => run === lastRun && tick(), ms),
      },
      ...(fs ? { fs } : {}),
    });
  }
  const kept = () => readdirSync(folder).filter((name) => name.startsWith("recording"));
  return { clock, meeting, files, notes, page, recorder, kept };
}

test("a whole recording that was killed misses two seconds at most, and goes on after Continue to an exact length", async (t) => {
  const { clock, meeting, files, notes, page, recorder, kept } = recording(t);
  page.start = async () => ({ ok: true, rate: RATE, startSec: 0.3 });
  const killed = recorder();
  assert.equal(await killed.start(meeting), true);
  assert.equal(scan(files.aac).frames, 14, "silence until the first sample taken");
  assert.equal(await killed.start(meeting), false);
  await clock.advance(seconds(7.9));
  assert.ok(scan(files.aac).seconds >= 0.3 + 7.9 - 2);
  assert.equal(statSync(files.aac).mode & 0o777, 0o600);

  // The killed run left half a frame behind, and there is an earlier file from a first End.
  appendFileSync(files.aac, sound[5]!.subarray(0, 20));
  writeFileSync(files.m4a, "from the first End");
  page.start = async () => ({ ok: true, rate: RATE, startSec: 10 });
  const next = recorder();
  assert.equal(await next.start(meeting), true);
  assert.deepEqual(kept(), ["recording.aac"]);
  await clock.advance(seconds(5));
  const done = await next.stop(meeting);
  const frames = framesIn(10) + Math.floor((5 * RATE) / 1024);
  assert.ok(done.ok);
  assert.deepEqual([done.frames, done.seconds], [frames, (frames * 1024) / RATE]);
  assert.equal(decodedSamples(files.m4a), frames * 1024);
  assert.deepEqual(kept(), ["recording.m4a"]);
  assert.deepEqual(notes, [
    "info meeting.recording started 0",
    "info meeting.recording started 10",
    "info meeting.recording ready 15",
  ]);
});

test("a recorder page that dies takes nothing along of what the next one goes on with", async (t) => {
  const { clock, meeting, files, page, recorder } = recording(t);
  const whole = recorder();
  await whole.start(meeting);
  await clock.advance(seconds(4));
  const before = readFileSync(files.aac);
  whole.pageGone();
  page.start = async () => ({ ok: true, rate: RATE, startSec: 5 });
  assert.equal(await whole.start(meeting), true);
  assert.ok(before.length > 10_000 && readFileSync(files.aac).subarray(0, before.length).equals(before));
  assert.equal(scan(files.aac).frames, framesIn(5));
});

test("a disk that fills up after a minute ends the whole recording there, and keeps what was written", async (t) => {
  const { clock, meeting, notes, recorder } = recording(t);
  const start = clock.now();
  const filling: FileSystem = {
    ...nodeFs,
    appendFileSync(...args) {
      if (clock.now() - start > minutes(1)) throw new Error("ENOSPC");
      nodeFs.appendFileSync(...args);
    },
  };
  const whole = recorder({ fs: filling });
  await whole.start(meeting);
  await clock.advance(minutes(3));
  meeting.elapsed = 180.2;
  const done = await whole.stop(meeting);
  assert.equal(done.ok && Math.round(done.seconds), 60);
  assert.deepEqual(notes, [
    "info meeting.recording started 0",
    "warn meeting.recording failed disk",
    "info meeting.recording ready 60",
    `warn meeting.recording_cut ${meeting.id} disk 60 180`,
  ]);
});

test("a page that fails or hangs at End costs only what it still held", async (t) => {
  const { clock, meeting, notes, page, recorder } = recording(t);
  const whole = recorder();
  await whole.start(meeting);
  await clock.advance(seconds(4));
  page.err = "encoder";
  await clock.advance(seconds(4));
  page.stop = () => new Promise(() => {});
  const other = { ...meeting, id: "other" };
  assert.deepEqual(await whole.stop(other), { ok: false, code: "none" });
  const stopped = whole.stop(meeting);
  assert.equal(whole.settled(), stopped);
  await clock.advance(seconds(3));
  const done = await stopped;
  assert.equal(done.ok && Math.round(done.seconds), 6);
  assert.deepEqual(notes.slice(1), [
    "warn meeting.recording failed encoder",
    "info meeting.recording ready 6",
    `warn meeting.recording_cut ${meeting.id} encoder 6 0`,
  ]);
});

test("no whole recording is begun or left lying when the page can't make one or nobody wants it", async (t) => {
  const { meeting, files, notes, page, recorder, kept } = recording(t);
  const leftover = () => writeFileSync(files.aac, silentFrame(RATE));
  leftover();
  assert.equal(await recorder({ wanted: false }).start(meeting), false);
  assert.deepEqual([kept(), notes], [[], []]);
  leftover();
  page.start = async () => ({ ok: false, code: "aac_unsupported" });
  assert.equal(await recorder().start(meeting), false);
  assert.deepEqual([kept(), notes], [[], ["info meeting.recording off aac_unsupported"]]);
});

test("a meeting thrown away loses its files, also while the page is still being asked", async (t) => {
  const { clock, meeting, page, recorder, kept } = recording(t);
  const whole = recorder();
  await whole.start(meeting);
  await clock.advance(seconds(4));
  whole.cancel();
  await clock.advance(seconds(4));
  assert.deepEqual([kept(), whole.active()], [[], undefined]);

  let answer = (_: TapStart) => {};
  page.start = () => new Promise((resolve) => (answer = resolve));
  const starting = whole.start(meeting);
  await settle();
  whole.cancel(meeting);
  answer({ ok: true, rate: RATE, startSec: 0 });
  assert.equal(await starting, false);
  assert.deepEqual([kept(), whole.active()], [[], undefined]);
});

test("an End without a whole frame leaves nothing to send", async (t) => {
  const { meeting, page, recorder, kept } = recording(t);
  const whole = recorder();
  await whole.start(meeting);
  page.stop = async () => ({ b64: "bm8gZnJhbWU=" });
  assert.deepEqual(await whole.stop(meeting), { ok: false, code: "empty" });
  assert.deepEqual(kept(), []);
});
