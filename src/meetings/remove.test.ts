import assert from "node:assert/strict";
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { test } from "node:test";
import { settle } from "../base/testing/moved-clock.ts";
import { until } from "../base/testing/until.ts";
import { aMeeting, aPiece } from "../record/testing/a-meeting.ts";
import { ended } from "./testing/ended.ts";
import { testStore } from "./testing/test-store.ts";

const talk = aPiece({
  lines: [{ t: 0, text: "one two three four five six seven eight nine ten eleven twelve" }],
});

function storeWithTrash(t: { after(run: () => void): void }, summarizer = async () => '{"title":"Plan"}') {
  const made = testStore(t, { summarizer, trash: (folder) => trash(folder) });
  const { store, home } = made;
  store.exportRoot = () => join(home, "export");
  store.isFlat = () => true;
  const trashed = join(home, "trash");
  mkdirSync(trashed);
  const trash = async (folder: string) =>
    renameSync(folder, join(trashed, `${readdirSync(trashed).length} ${basename(folder)}`));
  const add = (id: string, fields = {}) => {
    const meeting = aMeeting({ id, segments: [talk], ...fields });
    mkdirSync(join(store.dir(id), "segments"), { recursive: true });
    store.save(meeting);
    return meeting;
  };
  return { ...made, trash, trashed, add };
}

test("a deleted meeting leaves nothing but what lies in the Trash", async (t) => {
  const { store, home, trash, trashed, add } = storeWithTrash(t);
  const meeting = add("a");
  const other = add("b", { startedAt: new Date(2025, 1, 1).getTime() });
  for (const each of [meeting, other]) store.persist(each);
  writeFileSync(join(meeting.exportDir!, "Minutes.md"), "As she has corrected them");
  writeFileSync(join(home, "export", "2026", ".DS_Store"), "");
  mkdirSync(join(home, "brain", "memory"));
  const diary = join(home, "brain", "memory", "today.md");
  writeFileSync(diary, "one\nmeeting -> meetings/a/meeting.md\nmeeting -> meetings/ab/meeting.md\n");

  const spool = join(home, "spool");
  mkdirSync(join(spool, "a"), { recursive: true });
  writeFileSync(join(spool, "a", "seg-0000.wav"), "sound");

  await store.remove("a", trash);
  assert.deepEqual(readdirSync(trashed).sort(), [`0 ${basename(meeting.exportDir!)}`, "1 a", "2 a"]);
  assert.deepEqual(readdirSync(spool), []);
  store.indexes.finish();
  assert.deepEqual(readdirSync(join(home, "export")).sort(), ["2025", "Index.md"]);
  assert.equal(readFileSync(diary, "utf8"), "one\nmeeting -> meetings/ab/meeting.md\n");
  assert.deepEqual(
    store.list().map((row) => row.id),
    ["b"],
  );
});

test("a meeting that can't go to the Trash stays whole", async (t) => {
  const { store, add } = storeWithTrash(t);
  const meeting = add("a");
  store.persist(meeting);
  const refuse = () => store.remove("a", async () => Promise.reject(new Error("the Trash is full")));
  await assert.rejects(refuse, /the Trash is full/);
  meeting.title = "Still here";
  store.persist(meeting);
  assert.equal(store.load("a").title, "Still here");
  assert.ok(existsSync(meeting.exportDir!));
});

test("a meeting deleted while its minutes are written doesn't come back; the current one is refused", async (t) => {
  let answer = (_text: string) => {};
  const { store, home, trash, add } = storeWithTrash(t, () => new Promise((resolve) => (answer = resolve)));
  const meeting = add("a");
  store.persist(meeting);
  const writing = store.summarize(meeting);
  store.cur = meeting;
  await assert.rejects(store.remove("a", trash), /^Error: this meeting is still being processed$/);
  store.cur = null;
  await store.remove("a", trash);
  answer('{"title":"Plan"}');
  await writing;
  await ended(store);
  assert.deepEqual([store.list(), existsSync(store.dir("a"))], [[], false]);
  assert.equal(meeting.dropped, undefined, "the account would take it for a discarded recording");
  assert.deepEqual(readdirSync(join(home, "export")), []);
});

test("a record that the disk has damaged: its document restores the meeting, and deleting it leaves nothing", async (t) => {
  for (const damage of ["", "\0".repeat(500), '{"id":"a","titl']) {
    const { store, home, trash, trashed, add } = storeWithTrash(t);
    const folders = ["a", "b"].map((id) => {
      const meeting = add(id, { title: id });
      store.persist(meeting);
      return meeting.exportDir!;
    });
    store.close();
    for (const id of ["a", "b"]) writeFileSync(join(store.dir(id), "meeting.json"), damage);

    const next = testStore(t, { home }).store;
    next.exportRoot = () => join(home, "export");
    await next.ensureDocs();
    assert.equal(
      next.importFile(join(folders[0]!, "a.meeting")).segments[0]?.lines[0]?.text,
      talk.lines[0]!.text,
    );
    assert.equal(readFileSync(join(next.dir("a"), "meeting.damaged.json"), "utf8"), damage);
    await next.remove("b", trash);
    assert.deepEqual(readdirSync(trashed).sort(), [`0 ${basename(folders[1]!)}`, "1 b"]);
    assert.deepEqual(
      next.list().map(({ id }) => id),
      ["a"],
    );
  }
});

test("what changes while a deletion fails is saved all the same", async (t) => {
  const { store, home, add } = storeWithTrash(t);
  const meeting = add("a");
  store.persist(meeting);
  const deletion = store.remove("a", async () => {
    store.rename("a", "Renamed meanwhile");
    throw new Error("in use");
  });
  await assert.rejects(deletion, /in use/);
  assert.equal(testStore(t, { home }).store.load("a").title, "Renamed meanwhile");
  assert.match(readFileSync(join(meeting.exportDir!, "Minutes.md"), "utf8"), /# Renamed meanwhile/);
});

test("deleted with two clicks, a meeting is gone once", async (t) => {
  const { store, home, trash, add } = storeWithTrash(t);
  const meeting = add("a");
  store.persist(meeting);
  const removed: string[] = [];
  store.on("removed", (id) => removed.push(id));
  const slowly = async (folder: string) => {
    await settle();
    await trash(folder);
  };
  await Promise.all([store.remove("a", slowly), store.remove("a", slowly)]);
  await until(() => removed.length > 0, "the end of it");
  store.close();
  assert.deepEqual([removed, store.ids(), readdirSync(join(home, "export"))], [["a"], [], []]);
});
