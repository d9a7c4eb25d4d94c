import assert from "node:assert/strict";
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import test, { type TestContext } from "node:test";
import { movedClock, seconds, settle } from "../../base/testing/moved-clock.ts";
import { tempFolder } from "../../base/testing/temp-folder.ts";
import { commitmentIn, commitmentListIn, commitmentsIn } from "../answers/commitment.ts";
import { remindersIn, settingsIn } from "../answers/reminders.ts";
import { ApiError } from "../api/api-error.ts";
import type { CommitmentCreate, CommitmentPatch } from "../api/commitment-shapes.ts";
import { createOnTime } from "./ontime.ts";

const offline = () => new ApiError("network");
const refusal = (status: number) => new ApiError("no", { status });
const REMIND = "2026-11-03T12:00:00.000Z";
const anItem = (fields: object = {}) => ({
  id: "i1",
  text: "Call",
  status: "scheduled",
  remindAt: REMIND,
  rev: 1,
  ...fields,
});

/** A store whose server keeps what `server` holds and fails as it says. */
function aStore(t: TestContext, folder = tempFolder(t)) {
  const clock = movedClock();
  const began = clock.now();
  const events: string[] = [];
  const server = {
    generation: 1,
    signedIn: true,
    config: {} as object,
    items: [anItem()] as object[],
    settings: undefined as object | undefined,
    /** Called with each write; what it throws is the server's answer. */
    fails: (_call: string): unknown => undefined,
    /** What the next answers wait for. */
    holds: Promise.resolve() as Promise<unknown>,
  };
  const call = async <Answer>(what: string, answer: () => Answer) => {
    events.push(`${(clock.now() - began) / 1000}s ${what}`);
    const { generation } = server;
    await server.holds;
    if (server.generation !== generation) throw new ApiError("session_changed");
    const error = server.fails(what);
    if (error) throw error;
    return answer();
  };
  const answerItem = (id: string, fields: object) => commitmentIn({ ...anItem({ id }), ...fields });
  const api = {
    get generation() {
      return server.generation;
    },
    get signedIn() {
      return server.signedIn;
    },
    getConfig: () => Promise.resolve({ reminders: remindersIn(server.config) }),
    listCommitments: () =>
      call("list", () => commitmentListIn({ items: server.items, rev: 9, settings: server.settings })),
    createCommitment: (body: CommitmentCreate) =>
      call(`create ${body.text}`, () => answerItem("s1", { text: body.text, rev: 1 })),
    patchCommitment: (id: string, { op }: CommitmentPatch) =>
      call(`${op} ${id}`, () => answerItem(id, { rev: 5, status: op === "done" ? "done" : "scheduled" })),
    confirmCommitments: (ids: readonly string[]) =>
      call(`confirm ${ids.length}`, () => ids.map((id) => answerItem(id, { rev: 5 }))),
    commitmentFired: (id: string) => call(`fired ${id}`, () => undefined),
    commitmentDraft: () => call("draft", () => ({ subject: "Plan", body: "b" })),
    getSettings: () => call("settings", () => settingsIn({ reminders: server.settings })),
    patchSettings: (reminders: object) =>
      call("set", () => settingsIn({ reminders: { ...server.settings, ...reminders } })),
  };
  const file = join(folder, "server-ontime.json");
  const start = () =>
    createOnTime({
      api: api as unknown as Parameters<typeof createOnTime>[0]["api"],
      file,
      clock,
      log: (event) => events.push(event),
      diag: (event) => events.push(event),
    });
  return { clock, events, server, start, folder, file, store: start() };
}

test("changes show at once, survive a restart without a connection, and go in order, once each", async (t) => {
  const { clock, events, server, store, start } = aStore(t);
  await store.refresh();
  server.fails = offline;
  const added = store.add({ text: "  Send \n the plan ", remindAt: REMIND, kind: "send" });
  assert.deepEqual([added.text, added.status, added.local], ["Send the plan", "scheduled", true]);
  store.act(added.id, "done");
  assert.equal(store.act("i1", "mute")?.reminderOff, true);
  store.fired("i1", { deviceId: "d" });
  await settle();
  store.stop();

  events.length = 0;
  const again = start();
  assert.deepEqual(
    again.list().map(({ id, status, reminderOff }) => [id, status, reminderOff]),
    [
      ["i1", "scheduled", true],
      [added.id, "done", false],
    ],
  );
  server.fails = () => undefined;
  assert.equal(await again.flush(), true);
  await clock.advance(seconds(300));
  assert.deepEqual(events, ["0s create Send the plan", "0s done s1", "0s mute i1", "0s fired i1"]);
  assert.deepEqual([again.idMoves.get(added.id), again.pending()], ["s1", 0]);
  assert.equal(again.get("s1")?.status, "done");
});

test("a passing fault is waited out, longer each time, and one success starts anew", async (t) => {
  const { clock, events, server, store } = aStore(t);
  server.fails = () => refusal(503);
  store.act("i1", "pin");
  await clock.advance(seconds(1));
  store.act("i2", "pin");
  await clock.advance(seconds(360));
  const tries = events.filter((event) => event.endsWith("i1"));
  assert.deepEqual(
    tries.map((event) => Number.parseInt(event, 10)),
    [0, 2, 7, 22, 52, 112, 232, 352],
  );
  server.fails = () => undefined;
  await clock.advance(seconds(120));
  server.fails = offline;
  store.act("i1", "unpin");
  await clock.advance(seconds(2));
  assert.deepEqual(events.slice(-4), [
    "481s unpin i1",
    "ontime-queue-wait",
    "483s unpin i1",
    "ontime-queue-wait",
  ]);
});

test("a new task outlasts whatever answers in the server's place that there is nothing", async (t) => {
  const { clock, server, store } = aStore(t);
  server.fails = () => refusal(404);
  store.add({ text: "Call the bank" });
  await clock.advance(seconds(60));
  const texts = () => store.list().map(({ text }) => text);
  assert.deepEqual([texts(), store.pending()], [["Call the bank"], 1]);
  server.fails = () => undefined;
  await clock.advance(seconds(60));
  assert.deepEqual([texts(), store.pending()], [["Call the bank"], 0]);
});

test("changes to a task that the server refused let the others go", async (t) => {
  const { clock, events, server, store } = aStore(t);
  server.fails = (call) => (call.startsWith("create") ? refusal(403) : undefined);
  store.act(store.add({ text: "Mine" }).id, "done");
  store.act("i1", "pin");
  await clock.advance(seconds(300));
  assert.deepEqual(events, ["0s create Mine", "reminder.sync_conflict", "0s pin i1"]);
  assert.deepEqual([store.pending(), await store.flush()], [1, true]);
});

test("a refused change gives way to the server's copy", async (t) => {
  const { events, server, store, clock } = aStore(t);
  await store.refresh();
  server.fails = (call) => (call.startsWith("mute") ? refusal(403) : undefined);
  store.act("i1", "mute");
  await clock.advance(0);
  assert.equal(store.get("i1")?.reminderOff, false);
  assert.deepEqual(events.slice(1), [
    "0s mute i1",
    "reminder.sync_conflict",
    "reminder.mute_failed",
    "0s list",
  ]);

  server.fails = () => refusal(404);
  store.act("i1", "pin");
  await clock.advance(0);
  assert.deepEqual([store.list(), store.pending()], [[], 0]);
});

test("a refresh takes the server's list, and nothing takes back what was done", async (t) => {
  const { server, store } = aStore(t);
  server.items = [anItem(), anItem({ id: "i2", rev: 7 }), anItem({ id: "i3" }), anItem({ id: "bad id" })];
  assert.deepEqual(await store.refresh(), { enabled: true, count: 3 });
  server.fails = (call) => (call === "list" ? undefined : offline());
  store.act("i1", "done");
  const { id: local } = store.add({ text: "Mine" });
  server.items = [anItem({ rev: 8 }), anItem({ id: "i2", rev: 6, text: "old" })];
  await store.refresh();
  assert.deepEqual(
    store.list().map(({ id, status, text }) => [id, status, text]),
    [
      ["i1", "done", "Call"],
      ["i2", "scheduled", "Call"],
      [local, "proposed", "Mine"],
    ],
  );
  server.items = [anItem({ id: "i2", rev: 1, status: "done" })];
  await store.refresh();
  assert.deepEqual([store.get("i1")?.status, store.get("i2")?.status], ["done", "done"]);

  server.config = { enabled: false };
  assert.deepEqual([await store.refresh(), store.list(), store.pending()], [{ enabled: false }, [], 2]);
});

test("what is changed without a line stays changed, until the server has heard it or says done", async (t) => {
  const { server, store, clock } = aStore(t);
  const ids = ["muted", "moved", "snoozed", "dismissed", "done elsewhere"].map((name) =>
    name.replace(" ", "-"),
  );
  const [muted, moved, snoozed, dismissed, done] = ids as [string, string, string, string, string];
  server.items = ids.map((id) => anItem({ id }));
  await store.refresh();
  server.fails = (call) => (call === "list" ? undefined : offline());
  const later = "2026-11-05T12:00:00.000Z";
  store.act(muted, "mute");
  store.act(moved, "reschedule", { remindAt: later });
  store.act(snoozed, "snooze", { remindAt: later });
  store.act(dismissed, "dismiss");
  store.act(done, "mute");
  const held = () =>
    store.list().map(({ id, status, remindAt, reminderOff }) => [id, status, remindAt, reminderOff]);
  const changed = held();
  assert.notDeepEqual(changed[0], changed[1]);
  // Somebody else has changed them meanwhile.
  server.items = ids.map((id) => anItem({ id, rev: 3, ...(id === done && { status: "done" }) }));
  await store.refresh();
  assert.deepEqual(held().slice(0, -1), changed.slice(0, -1));
  assert.equal(store.get(done)?.status, "done");

  server.fails = () => undefined;
  await clock.advance(seconds(10));
  server.items = ids.map((id) => anItem({ id, rev: 6 }));
  await store.refresh();
  assert.deepEqual([store.pending(), store.get(moved)?.remindAt], [0, REMIND]);
});

test("Home's items join the list without standing for all of it", async (t) => {
  const { server, store } = aStore(t);
  await store.refresh();
  store.merge(commitmentsIn([anItem({ id: "i2" }), "text"]));
  assert.equal(store.list().length, 2);
  server.fails = () => refusal(404);
  await assert.rejects(store.refresh());
  assert.equal(store.supported(), false);
  store.merge([]);
  assert.equal(store.supported(), false);
  store.merge(commitmentsIn([anItem()]));
  assert.equal(store.supported(), true);
});

test("what arrives after a sign-out belongs to nobody here", async (t) => {
  const { server, store, clock } = aStore(t);
  await store.refresh();
  let answer = () => {};
  server.holds = new Promise<void>((resolve) => (answer = resolve));
  store.act("i1", "pin");
  const refreshed = store.refresh();
  const set = store.setSettings({ digest: false });
  await clock.advance(0);
  server.generation++;
  store.clear();
  answer();
  await assert.rejects(refreshed, { code: "session_changed" });
  assert.deepEqual(await set, { ok: false, code: "session_changed" });
  await clock.advance(seconds(10));
  assert.deepEqual([store.list(), store.pending(), store.settings().digest], [[], 0, true]);
});

test("what a run left that was stopped while signing out is not for the next account", async (t) => {
  const { server, store, start } = aStore(t);
  server.fails = offline;
  store.add({ text: "Call my lawyer" });
  await settle();
  store.stop();
  server.signedIn = false;
  const next = start();
  server.signedIn = true;
  assert.deepEqual([next.list(), next.pending(), await next.flush()], [[], 0, true]);
});

test("an answer that took long undoes nothing that came after the question", async (t) => {
  const { server, store, clock } = aStore(t);
  let answer = () => {};
  server.holds = new Promise<void>((resolve) => (answer = resolve));
  const refreshed = store.refresh();
  await settle();
  server.holds = Promise.resolve();
  store.add({ text: "Mine" });
  await clock.advance(0);
  assert.equal(store.get("s1")?.text, "Mine");
  answer();
  await refreshed;
  assert.deepEqual(
    store.list().map(({ id }) => id),
    ["s1", "i1"],
  );

  const updatedAt = (minute: number) => `2026-11-03T09:0${minute}:00Z`;
  const settings = (digest: boolean, minute: number) => ({
    reminders: { digest },
    updatedAt: updatedAt(minute),
  });
  server.items = [];
  server.settings = settings(false, 2);
  await store.refresh();
  server.settings = settings(true, 1);
  await store.refresh();
  assert.equal(store.settings().digest, false);
});

test("a snooze without a time moves the item here as the server will", async (t) => {
  const { store, clock, file } = aStore(t);
  store.merge(commitmentsIn([anItem({ remindAt: new Date(clock.now()).toISOString() })]));
  const snoozed = store.act("i1", "snooze");
  assert.ok(Date.parse(snoozed!.snoozedUntil!) > clock.now());
  const { queue } = JSON.parse(readFileSync(file, "utf8"));
  assert.deepEqual(Object.keys(queue[0].body), ["op", "opId"]);
  assert.throws(() => store.act("../i1", "done"), { code: "bad_request" });
  assert.throws(() => store.add({ text: " \n" }), { code: "bad_request" });
});

test("suggestions are confirmed together, except where the person chose another time", async (t) => {
  const { events, store, clock } = aStore(t);
  const ids = Array.from({ length: 150 }, (_, i) => `n${i}`);
  store.merge(commitmentsIn(ids.map((id) => anItem({ id, status: "proposed" }))));
  assert.equal(store.confirm(ids, { n0: "2026-11-04T09:00:00Z", n1: REMIND, n2: "soon" }), 99);
  assert.deepEqual(
    [store.get("n0")?.remindAt, store.get("n1")?.status],
    ["2026-11-04T09:00:00Z", "scheduled"],
  );
  assert.equal(store.get("n100")?.status, "proposed");
  await clock.advance(0);
  assert.deepEqual(events, ["0s confirm n0", "0s confirm 99"]);
});

test("a setting shows at once, and goes back when the server doesn't take it", async (t) => {
  const { server, store, start } = aStore(t);
  server.settings = { enabled: true, digest: true, quietStart: "21:00", quietEnd: "7:00" };
  await store.refresh();
  const saving = store.setSettings({ quietEnd: "6:30" });
  assert.deepEqual([store.settings().quietEnd, store.effective().quietEnd], ["06:30", "06:30"]);
  assert.equal((await saving).ok, true);
  server.fails = offline;
  const failed = store.setSettings({ enabled: false });
  assert.equal(store.effective().singles, false);
  assert.deepEqual(await failed, { ok: false, code: "network" });
  assert.equal(store.effective().singles, true);
  assert.deepEqual(await store.setSettings({ quietEnd: "late" }), { ok: false, code: "bad_request" });

  const again = start();
  again.load();
  assert.deepEqual([again.settings().quietStart, again.settings().quietEnd], ["21:00", "06:30"]);
});

test("a mail is drafted only for what a mail can do", async (t) => {
  const { store } = aStore(t);
  store.merge(commitmentsIn([anItem({ kind: "send" }), anItem({ id: "i2", kind: "do" })]));
  assert.deepEqual(await store.draft("i1"), { subject: "Plan", body: "b" });
  await assert.rejects(store.draft("i2"), { code: "bad_request" });
});

test("a file that can't be read is set aside", async (t) => {
  const { events, store, file, folder } = aStore(t);
  writeFileSync(file, "{");
  assert.deepEqual([store.list(), events], [[], ["reminder.store_reset"]]);
  assert.match(readdirSync(folder).join(), /^server-ontime\.json\.corrupt-\d+$/);
  await store.refresh();
  assert.equal(store.list().length, 1);
});

test("a damaged change in the file costs only itself", async (t) => {
  const { events, store, file } = aStore(t);
  const pin = { kind: "patch", id: "i1", opId: "o", body: { op: "pin", opId: "o" } };
  const queue = [
    { opId: "a", kind: "patch" },
    { opId: "b", kind: "confirm" },
    { ...pin, body: { op: "paint", opId: "o" } },
    { opId: "c", kind: "confirm", ids: ["i1", 7] },
    pin,
  ];
  writeFileSync(file, JSON.stringify({ v: 1, queue }));
  assert.equal(await store.flush(), true);
  assert.deepEqual([events, store.pending()], [["0s confirm 1", "0s pin i1"], 0]);
});

test("health is always private and always reminded of", (t) => {
  const { store } = aStore(t);
  store.merge(commitmentsIn([anItem({ kind: "health", pinned: false, hideOnLockScreen: false })]));
  assert.deepEqual([store.get("i1")?.pinned, store.get("i1")?.hideOnLockScreen], [true, true]);
  assert.equal(store.act("i1", "unpin")?.pinned, true);
});
