import assert from "node:assert/strict";
import { existsSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { settle } from "../base/testing/moved-clock.ts";
import type { GapMarker, Segment } from "../record/index.ts";
import { createPieceAudio } from "./piece-audio.ts";
import { pipeline, sound, testStore } from "./testing/test-store.ts";

test("a piece never takes the place of another, or of a pause", async (t) => {
  const { store } = testStore(t, { createLive: () => pipeline(() => "Good morning") });
  const meeting = store.start();
  const pause = { i: 1, t0: 3, dur: 0, lines: [], status: "done", at: 0, file: null } as unknown as GapMarker;
  store.segment(0, sound(3), 0, false, 3);
  meeting.segments[1] = { ...pause, pause: { seconds: 60, reason: "manual" } };
  for (const index of [1, 0, -1, 1.5, Number.NaN]) store.segment(index, sound(1), 4, false, 5);
  store.segment(9, sound(1), 8, false, 9);
  await settle(20);
  const found = store.load(meeting.id).segments;
  assert.deepEqual(
    Array.from(found, (piece) => piece?.i),
    [0, 1, 2, 3, 4, 5, 6, undefined, undefined, 9],
  );
  assert.ok(found[1]?.pause);
  assert.equal(meeting.words, 7 * 3);
  const saved = JSON.parse(readFileSync(join(store.dir(meeting.id), "meeting.json"), "utf8"));
  assert.equal(saved.segments[7], null);
});

test("a piece is kept wherever there is a place for it, and always gets its text", async (t) => {
  const heard: string[] = [];
  const { store, home } = testStore(t, {
    createLive: () => pipeline(({ pcm }) => `${heard.push(`${pcm.length}`)} heard`),
  });
  const meeting = store.start();
  const segments = join(store.dir(meeting.id), "segments");
  store.segment(0, sound(1), 0, false, 1);
  rmSync(segments, { recursive: true });
  store.segment(1, sound(1), 1, false, 2);
  assert.deepEqual(readFileSync(join(segments, "seg-0001.wav")).subarray(0, 4).toString(), "RIFF");
  rmSync(segments, { recursive: true });
  writeFileSync(segments, "in the way");
  store.segment(2, sound(1), 2, false, 3);
  rmSync(join(home, "spool"), { recursive: true });
  writeFileSync(join(home, "spool"), "in the way");
  store.segment(3, new Uint8Array(32_001), 3, false, 4);
  assert.deepEqual(
    meeting.segments.map((piece) => piece?.file),
    [
      join(segments, "seg-0000.wav"),
      join(segments, "seg-0001.wav"),
      join(home, "spool", meeting.id, "seg-0002.wav"),
      null,
    ],
  );
  await settle(20);
  assert.deepEqual(heard, ["32000", "32000", "32000", "32000"]);
  assert.ok(meeting.segments.every((piece) => piece?.status === "done"));
});

test("lines get the meeting's time; noises, music and fragments get none", async (t) => {
  const asked: number[] = [];
  const lines = [
    "  We begin. ",
    "[applause]",
    "(music\nplaying)",
    "♪ ♫ - .",
    "",
    "[00:03] is when we left",
    "(sic) yes",
  ];
  const { store } = testStore(t, {
    createLive: () => ({
      ...pipeline(),
      async transcribe({ pcm }) {
        asked.push(pcm.length);
        return { lang: "en", engine: "whisper-warm", lines: lines.map((text, t) => ({ t, text })) };
      },
    }),
  });
  const meeting = store.start();
  store.segment(0, sound(3), 61.5, false, 70);
  store.segment(1, sound(0.1), 70, false, 71);
  await settle(20);
  assert.deepEqual(meeting.segments[0]?.lines, [
    { t: 61.5, text: "We begin." },
    { t: 66.5, text: "[00:03] is when we left" },
    { t: 67.5, text: "(sic) yes" },
  ]);
  assert.equal(meeting.segments[1]?.engine, "none");
  assert.deepEqual(asked, [96_000]);
});

test("a piece that no engine reads keeps its sound and is tried once more at the end", async (t) => {
  let tries = 0;
  const { store, logged } = testStore(t, {
    createLive: () =>
      pipeline(() => {
        if (++tries < 3) throw new Error("no speech engine is available (whisper-failed)");
        return "All is well in the end";
      }),
  });
  const meeting = store.start();
  store.segment(0, sound(3), 0, false, 3);
  await settle(20);
  assert.equal(meeting.segments[0]?.status, "error");
  assert.match(meeting.segments[0]?.error ?? "", /whisper-failed/);
  assert.equal(meeting.status, "recording");
  store.segment(1, sound(3), 3, false, 6);
  store.segment(-1, null, 0, true, 7);
  assert.equal(meeting.status, "transcribing");
  await store.queue;
  assert.equal(meeting.elapsed, 7);
  assert.deepEqual(
    meeting.segments.map((piece) => piece?.lines[0]?.text),
    ["All is well in the end", "All is well in the end"],
  );
  assert.equal(logged.filter(({ ev }) => ev === "meeting-seg-retry").length, 2);
});

test("memory holds 64 MiB of sound: what is also on disk goes first, and only real loss is logged", (t) => {
  const { home } = testStore(t);
  const file = join(home, "piece.wav");
  writeFileSync(file, "RIFF....WAVEdata....on disk");
  const meeting = { id: "m" } as never;
  const piece = (i: number, where: string | null) => ({ i, file: where, status: "pending" }) as Segment;
  const lost: unknown[] = [];
  const audio = createPieceAudio((line) => lost.push(line.i));
  const ten = sound(328);
  const pieces = [null, file, file, null, null, null, null].map((where, i) => piece(i, where));
  for (const one of pieces) audio.keep(meeting, one, ten);
  assert.deepEqual(lost, []);
  assert.equal(Buffer.from(audio.of(pieces[1]!)!).toString(), "on disk");
  for (const i of [7, 8, 9]) audio.keep(meeting, piece(i, null), ten);
  assert.deepEqual(lost, [0, 3]);
  assert.equal(audio.of(pieces[0]!), undefined);
  const before = audio.bytes();
  pieces[4]!.status = "done";
  audio.keep(meeting, piece(10, file), sound(1));
  audio.dropMeeting("m");
  assert.equal(audio.bytes(), before, "what lies on no disk has its sound only here, heard or not");
  audio.keep(meeting, piece(11, null), ten);
  assert.deepEqual(lost, [0, 3, 4], "the next to go is what was heard");
  assert.ok(existsSync(file));
});
