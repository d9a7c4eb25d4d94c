import assert from "node:assert/strict";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { seconds } from "../base/testing/moved-clock.ts";
import { tempFolder } from "../base/testing/temp-folder.ts";
import type { DiagOptions } from "./diagnostics.ts";
import { testDiag } from "./testing/test-diag.ts";
import type { DiagUploadBody } from "./upload-queue.ts";

const refusal = (status: number) => Object.assign(new Error("refused"), { status });
const offline = () => Promise.reject(refusal(0));
const savedEvents = (file: string): string[] =>
  JSON.parse(readFileSync(file, "utf8")).events.map((event: { ev: string }) => event.ev);

/** A server that answers each upload with the next status, then with 200, and keeps what it took. */
function server(...statuses: number[]) {
  const taken: string[][] = [];
  const upload = async (body: DiagUploadBody) => {
    const status = statuses.shift() ?? 200;
    if (status !== 200) throw refusal(status);
    taken.push(body.events.map((event) => event.ev));
  };
  return { taken, upload };
}

const emitMany = (diag: { emit(ev: string): void }, ev: string, count: number) => {
  for (let i = 0; i < count; i++) diag.emit(ev);
};

test("events that one run couldn't send leave in the next, also when that run reports before it is ready", async (t) => {
  const queueFile = join(tempFolder(t), "data", "diagnostics-queue.json");
  const first = testDiag({ queueFile, upload: offline });
  first.diag.emit("app.crash", { code: "gpu" }, "error");
  assert.equal(await first.diag.flush(), false);

  const { taken, upload } = server();
  const second = testDiag({ queueFile, upload });
  second.diag.emit("meeting.created");
  await second.diag.init();
  second.diag.startUploader();
  await second.clock.advance(seconds(31));
  assert.deepEqual(taken, [["app.crash", "meeting.created", "app.env"]]);
  assert.equal(existsSync(queueFile), false);
  second.diag.stopUploader();
});

test("a full queue loses taps first, then other usage, and reports of trouble last", async (t) => {
  const queueFile = join(tempFolder(t), "queue.json");
  const { diag } = testDiag({ queueFile, upload: offline });
  const counts = () => {
    const events = savedEvents(queueFile);
    return ["ui.tap", "usage.feature", "meeting.x"].map(
      (ev) => events.filter((saved) => saved === ev).length,
    );
  };
  emitMany(diag, "ui.tap", 60);
  emitMany(diag, "usage.feature", 61);
  assert.deepEqual(counts(), [59, 61, 0]);
  emitMany(diag, "meeting.x", 81);
  assert.deepEqual(counts(), [58, 61, 81]);
  emitMany(diag, "meeting.x", 120);
  assert.deepEqual(counts(), [0, 0, 200]);
});

test("a batch that the server refuses is dropped, and without a connection the rest waits", async () => {
  const { taken, upload } = server(413, 200, 0);
  const { diag } = testDiag({ upload });
  emitMany(diag, "meeting.a", 40);
  emitMany(diag, "meeting.b", 40);
  emitMany(diag, "meeting.c", 5);
  const [one, other] = [diag.flush(), diag.flush()];
  assert.deepEqual([await one, await other], [false, false]);
  assert.deepEqual(taken, [Array(40).fill("meeting.b")]);
  assert.equal(await diag.flush(), true);
  assert.deepEqual(taken[1], Array(5).fill("meeting.c"));
});

test("records dropped while their batch is on its way take no unsent one with them", async () => {
  const bodies: string[][] = [];
  const { diag } = testDiag({
    upload: async ({ events }) => {
      bodies.push(events.map((event) => event.ev));
      if (bodies.length === 1) diag.dropWhere((record) => record.ev === "ui.tap");
    },
  });
  emitMany(diag, "ui.tap", 30);
  emitMany(diag, "meeting.a", 30);
  await diag.flush();
  assert.deepEqual(bodies, [
    [...Array(30).fill("ui.tap"), ...Array(10).fill("meeting.a")],
    Array(20).fill("meeting.a"),
  ]);
});

test("after a No to analytics no press leaves, whatever its event's name; reports of the application's health do", async (t) => {
  const queueFile = join(tempFolder(t), "queue.json");
  const pressed = ["ui.tap", "reminder.action", "reminder.confirmed", "app.first_start", "app.card_commit"];
  const works = ["reminder.fired", "app.crash", "meeting.started", "usage.analytics"];
  const before = testDiag({ queueFile, upload: offline });
  for (const ev of pressed) before.diag.emit(ev);
  assert.deepEqual(savedEvents(queueFile), pressed);

  const { taken, upload } = server();
  const { diag } = testDiag({ queueFile, upload, sharesUsage: () => false });
  for (const ev of [...pressed, ...works]) diag.emit(ev);
  await diag.flush();
  assert.deepEqual(taken, [works]);
});

test("product analytics wait until their account is known, and never change hands", async (t) => {
  const queueFile = join(tempFolder(t), "queue.json");
  const { taken, upload } = server();
  const options: Partial<DiagOptions> = { queueFile, upload, holdAnalyticsAtStart: true };
  const first = testDiag({ ...options, ownerOf: () => "account-a" });
  first.diag.emit("ui.tap");
  assert.equal(await first.diag.flush(), true);
  first.diag.emit("meeting.a");
  assert.deepEqual([taken, savedEvents(queueFile)], [[], ["ui.tap", "meeting.a"]]);

  const stranger = testDiag({ ...options, ownerOf: () => "account-b", queueFile });
  stranger.diag.holdAnalytics(false);
  const saved = readFileSync(queueFile);
  await stranger.diag.flush();
  assert.deepEqual(taken.splice(0), [["meeting.a"]]);

  writeFileSync(queueFile, saved);
  const owner = testDiag({ ...options, ownerOf: () => "account-a" });
  owner.diag.holdAnalytics(false);
  await owner.diag.flush();
  assert.deepEqual(taken, [["ui.tap", "meeting.a"]]);
});

test("a damaged, foreign or huge queue file costs nothing but its own records", async (t) => {
  const folder = tempFolder(t);
  const at = "2026-11-03T09:00:00.000Z";
  const old = { at, ev: "meeting.old", level: "warn", fields: { via: "tray", title: "Salaries" } };
  const cases: [name: string, content: string, kept: string[]][] = [
    ["half", '{"owner":null,"events":[{"at"', []],
    ["bare list", JSON.stringify([old, { ...old, ev: "ui.tap" }, null, 7]), ["meeting.old"]],
    ["huge", JSON.stringify({ owner: null, events: [old], more: "x".repeat(600 * 1024) }), []],
  ];
  for (const [name, content, kept] of cases) {
    const queueFile = join(folder, name);
    writeFileSync(queueFile, content);
    const { diag } = testDiag({ queueFile, upload: offline });
    diag.emit("meeting.new");
    assert.deepEqual(savedEvents(queueFile), [...kept, "meeting.new"], name);
    assert.equal(readFileSync(queueFile, "utf8").includes("Salaries"), false, name);
  }
});

test("a queue that can't be saved is reported once, and its events still leave", async (t) => {
  const folder = tempFolder(t);
  const queueFile = join(folder, "queue.json");
  mkdirSync(join(queueFile, "in the way"), { recursive: true });
  const { taken, upload } = server();
  const { diag, records } = testDiag({ queueFile, upload });
  emitMany(diag, "ui.tap", 3);
  const told = records.filter((record) => record.ev === "diag.queue_save_failed");
  assert.equal(told.length, 1);
  await diag.flush();
  assert.equal(taken.flat().length, 4);
});
