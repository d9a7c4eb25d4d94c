import assert from "node:assert/strict";
import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { settle } from "../../base/testing/moved-clock.ts";
import { until } from "../../base/testing/until.ts";
import { aComputer, aServer, type Computer } from "./testing/a-computer.ts";

async function withMeeting(t: Parameters<typeof aServer>[0]) {
  const server = await aServer(t);
  const mac = aComputer(t, server);
  await mac.signIn("sarah@acme.example");
  const { id } = mac.store.start();
  await mac.record(1);
  await mac.bridge.idle();
  return { server, mac, id };
}

const tick = ({ bridge, store }: Computer, id: string, done: boolean) =>
  bridge.onTodo(store.load(id), 0, done);

test("what is ticked without a connection arrives later, in order and once, across a restart", async (t) => {
  const { server, mac, id } = await withMeeting(t);
  const endTrouble = server.control.trouble("PUT /v1/meetings/:id/todo/:index", { cut: "before" });
  assert.deepEqual(await tick(mac, id, true), { ok: false, queued: true });
  assert.deepEqual(await tick(mac, id, false), { ok: false, queued: true });
  const { home, tokens, account } = mac;
  const again = aComputer(t, server, { home, tokens, me: account.me });
  endTrouble();
  // The newest must not overtake those that wait.
  assert.equal((await tick(again, id, true))?.ok, true);
  const todo = "PUT /v1/meetings/:id/todo/0";
  const [yes, no] = [{ done: true }, { done: false }].map((body) => JSON.stringify(body));
  assert.deepEqual(server.taken(todo), [yes, no, yes]);
  assert.deepEqual(await again.bridge.flush(), { sent: 0, dropped: 0, left: 0 });
});

test("what an account did without a connection waits for its return while another is signed in", async (t) => {
  const { server, mac, id } = await withMeeting(t);
  const endTrouble = server.control.trouble("PUT /v1/meetings/:id/todo/:index", { cut: "before" });
  await tick(mac, id, true);
  endTrouble();
  await mac.api.logout();
  await mac.signIn("omar@acme.example");
  assert.deepEqual(await mac.bridge.flush(), { sent: 0, dropped: 0, left: 1 });
  await mac.api.logout();
  await mac.signIn("sarah@acme.example");
  assert.deepEqual(await mac.bridge.flush(), { sent: 1, dropped: 0, left: 0 });
});

test("a change that waits for its turn doesn't go out under an account that signs in meanwhile", async (t) => {
  const { server, mac, id } = await withMeeting(t);
  mac.store.stopping();
  await mac.record(1, { last: true });
  await mac.ended();
  const { id: other } = mac.store.start();
  await mac.record(1);
  await mac.bridge.idle();
  const todo = "PUT /v1/meetings/:id/todo/:index";
  server.control.trouble(todo, { delayMs: 200, times: 1 });
  const ticks = [tick(mac, id, true), tick(mac, other, true)];
  await new Promise((next) => setTimeout(next, 50));
  await mac.api.logout();
  await mac.signIn("omar@acme.example");
  const queued = { ok: false, queued: true };
  assert.deepEqual(await Promise.all(ticks), [queued, queued]);
  await mac.api.logout();
  await mac.signIn("sarah@acme.example");
  assert.deepEqual(await mac.bridge.flush(), { sent: 2, dropped: 0, left: 0 });
});

test("a refused change is dropped and holds up no other; one that can't be kept is no promise", async (t) => {
  const { server, mac, id } = await withMeeting(t);
  const file = join(mac.home, "server-outbox.json");
  const sid = mac.store.load(id).server!.id!;
  const row = { op: "todo", sid, mid: id, args: { index: 1, done: true }, at: 1 };
  const rows = [{ ...row, sid: "00000000-0000-4000-8000-000000000000" }, { ...row, op: "new in 2030" }, row];
  writeFileSync(file, JSON.stringify(rows));
  assert.deepEqual(await mac.bridge.flush(), { sent: 2, dropped: 1, left: 0 });
  assert.equal(readFileSync(file, "utf8"), "[]");

  rmSync(file);
  writeFileSync(join(mac.home, "file"), "");
  const blocked = aComputer(t, server, {
    home: mac.home,
    tokens: mac.tokens,
    me: mac.account.me,
    outboxFile: join(mac.home, "file", "outbox.json"),
  });
  server.control.trouble("*", { cut: "before" });
  assert.deepEqual(await tick(blocked, id, true), { ok: false, error: "internal" });
});

test("a change that is answered takes no other with it, although the outbox was emptied meanwhile", async (t) => {
  const { server, mac, id } = await withMeeting(t);
  const file = join(mac.home, "server-outbox.json");
  const sid = mac.store.load(id).server!.id!;
  const row = (done: boolean) => ({ op: "todo", sid, mid: id, args: { index: 0, done }, at: 1 });
  writeFileSync(file, JSON.stringify([row(true)]));
  server.control.trouble("PUT /v1/meetings/:id/todo/:index", { delayMs: 50, times: 1 });
  const flush = mac.bridge.flush();
  await settle();
  mac.bridge.reset();
  writeFileSync(file, JSON.stringify([row(false)]));
  assert.deepEqual(await flush, { sent: 2, dropped: 0, left: 0 });
});

test("a recording thrown away while it was being created leaves nothing on the server", async (t) => {
  const server = await aServer(t);
  const mac = aComputer(t, server);
  await mac.signIn("sarah@acme.example");
  for (const trouble of [{ delayMs: 30 }, { cut: "after" as const }]) {
    const endTrouble = server.control.trouble("POST /v1/meetings", trouble);
    const meeting = mac.store.start();
    await mac.record(1);
    if ("cut" in trouble) await mac.bridge.idle();
    mac.store.discard(true);
    await new Promise((next) => setImmediate(next));
    await mac.bridge.idle();
    endTrouble();
    assert.equal(meeting.dropped, true);
  }
  assert.equal(server.taken("DELETE /v1/meetings/:id").length, 2);
  assert.deepEqual((await mac.api.listMeetings()).items, []);
});

test("a meeting deleted between two tries to create it doesn't come to be on the server", async (t) => {
  const server = await aServer(t);
  const mac = aComputer(t, server);
  await mac.signIn("sarah@acme.example");
  const tries = () => server.requests.filter(({ route }) => route === "POST /v1/meetings").length;
  const endTrouble = server.control.trouble("POST /v1/meetings", { status: 503 });
  const meeting = mac.store.start();
  await mac.record(3, { last: true });
  const before = tries();
  await mac.during(until(() => meeting.status === "summarizing" && tries() > before, "a try at the end"));
  const id = meeting.server!.pendingId!;
  mac.store.start();
  await mac.store.remove(meeting.id, async (folder) => rmSync(folder, { recursive: true }));
  endTrouble();
  await mac.ended();
  await mac.bridge.idle();
  await assert.rejects(mac.api.getMeeting(id), { code: "not_found" });
});
