import assert from "node:assert/strict";
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { blankCard, type FollowupCard, type MeetingRecord, unsortedContext } from "../record/index.ts";
import { testStore } from "./testing/test-store.ts";

const record = (id: string, fields: Partial<MeetingRecord> = {}) =>
  ({ id, title: id, segments: [], status: "done", ...fields }) as MeetingRecord;

test("ids that name no folder of the store are refused before any file is touched", (t) => {
  const { store } = testStore(t);
  for (const id of [
    "",
    "..",
    "../x",
    "a/b",
    "a\\b",
    ".hidden",
    "a..b",
    "a\nb",
    undefined as unknown as string,
  ])
    assert.throws(() => store.dir(id), /^Error: not a meeting id$/, String(id));
  assert.equal(store.dir("2026-11-03-2136-45-3"), join(store.options.root, "2026-11-03-2136-45-3"));
});

test("a save that fails keeps the record in memory and says so; a deleted meeting doesn't come back", (t) => {
  const { store, logged } = testStore(t);
  const updated: string[] = [];
  store.on("update", (meeting) => updated.push(meeting.id));
  store.on("update", () => {
    throw new Error("a listener's own fault");
  });
  mkdirSync(store.dir("a"));
  const meeting = record("a", { later: { kept: true } } as object);
  assert.equal(store.save(meeting), true);
  assert.deepEqual(JSON.parse(readFileSync(join(store.dir("a"), "meeting.json"), "utf8")), meeting);
  rmSync(store.dir("a"), { recursive: true });
  assert.equal(store.save(meeting), false);
  assert.equal(store.load("a"), meeting);
  assert.deepEqual(updated, ["a", "a"]);
  assert.deepEqual(readdirSync(store.options.root), []);
  assert.deepEqual(
    logged.map((line) => line.ev),
    ["meeting-listener-failed", "meeting-save-failed", "meeting-listener-failed"],
  );
});

test("the list is read from disk, newest first, and names what it can't read", (t) => {
  const { store } = testStore(t);
  const rows: [string, Partial<MeetingRecord>][] = [
    ["2026-01-01-0900", {}],
    ["2026-01-02-0900", { context: { ...unsortedContext(), org: "orrin", state: "filed" } }],
    ["2026-01-03-0900", { context: { ...unsortedContext(), state: "suggested" } }],
  ];
  for (const [id, fields] of rows) {
    mkdirSync(store.dir(id));
    store.save(record(id, fields));
  }
  mkdirSync(store.dir("2026-01-04-0900"));
  writeFileSync(join(store.dir("2026-01-04-0900"), "meeting.json"), '{"id":');
  mkdirSync(store.dir("no-record"));
  writeFileSync(join(store.options.root, "a-file"), "");
  assert.deepEqual(
    store.list().map(({ id, status, org }) => [id, status, org]),
    [
      ["2026-01-04-0900", "?", undefined],
      ["2026-01-03-0900", "done", "unsorted"],
      ["2026-01-02-0900", "done", "orrin"],
      ["2026-01-01-0900", "done", null],
    ],
  );
});

test("a meeting at work when the application stopped is interrupted, with its follow-up card closed", (t) => {
  const first = testStore(t);
  const card = blankCard();
  const cases: [string, MeetingRecord["status"], FollowupCard, string, FollowupCard | undefined][] = [
    ["a", "summarizing", { ...card, at: 0 }, "interrupted", undefined],
    ["b", "recording", { ...card, at: 9 }, "interrupted", { ...card, at: 9, final: true }],
    ["c", "waiting", card, "waiting", card],
  ];
  for (const [id, status, followup] of cases) {
    mkdirSync(first.store.dir(id));
    first.store.save(record(id, { status, followup }));
  }
  const { store } = testStore(t, { home: first.home });
  for (const [id, , , status, followup] of cases) {
    assert.equal(store.load(id).status, status, id);
    assert.deepEqual(store.load(id).followup, followup, id);
  }
});

test("meetings that start in one second get folders of their own, in time order", (t) => {
  const { store } = testStore(t);
  const ids = [1, 2, 3, 4].map(() => {
    const meeting = store.start({ lang: "ar", source: { app: "Notes" } });
    assert.equal(store.start(), meeting);
    meeting.status = "done";
    return meeting.id;
  });
  assert.deepEqual(ids, [
    "2026-11-03-2136",
    "2026-11-03-2136-45",
    "2026-11-03-2136-45-3",
    "2026-11-03-2136-45-4",
  ]);
  assert.deepEqual(store.ids(), ids.toReversed());
  const { title, date, detect, followup } = store.load(ids[0]!);
  assert.deepEqual([title, date], ["اجتماع 3 نوفمبر 9:36 م", "Tuesday, November 3, 2026"]);
  assert.deepEqual(detect, { auto: false });
  assert.equal(followup, undefined, "nobody here makes follow-ups: none are promised");
});

test("seconds count while recording, not while paused", (t) => {
  const { store } = testStore(t);
  const ticks: number[] = [];
  store.on("tick", ({ elapsed }) => ticks.push(elapsed));
  store.tick(1);
  const meeting = store.start();
  store.tick(2);
  meeting.paused = { reason: "manual", since: 0, at: 2, keep: true };
  store.tick(3);
  delete meeting.paused;
  store.tick(4);
  assert.deepEqual(ticks, [2, 4]);
  assert.equal(meeting.elapsed, 4);
});

test("a new title is cut between characters, and announces no meeting as finished", (t) => {
  const { store, home } = testStore(t);
  store.exportRoot = () => join(home, "export");
  const done: string[] = [];
  store.on("done", ({ title }) => done.push(title));
  const meeting = store.start();
  store.rename(meeting.id, "  Budget  ");
  store.rename(meeting.id, "   ");
  assert.equal(store.load(meeting.id).title, "Budget");
  assert.match(readFileSync(join(meeting.exportDir!, "Minutes.md"), "utf8"), /^# Budget$/m);
  assert.deepEqual(done, []);
  meeting.status = "done";
  store.rename(meeting.id, `${"x".repeat(119)}🎉🎉`);
  assert.deepEqual([store.load(meeting.id).title, done], ["x".repeat(119), []]);
});
