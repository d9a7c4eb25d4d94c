import assert from "node:assert/strict";
import { test } from "node:test";
import { seconds } from "../../base/testing/moved-clock.ts";
import { reopen } from "../../meetings/continue-meeting.ts";
import type { LiveView } from "../../record/index.ts";
import { aComputer, aServer } from "./testing/a-computer.ts";

test("other devices see how long a meeting is and whether it is paused, each change once", async (t) => {
  const server = await aServer(t);
  const mac = aComputer(t, server);
  await mac.signIn("sarah@acme.example");
  const { store, bridge, clock } = mac;
  const meeting = store.start();
  await mac.record(1);
  await bridge.idle();
  const told = () => server.taken("PATCH /v1/meetings/:id").map((body) => JSON.parse(body));
  const pass = async (ms: number) => {
    await clock.advance(ms);
    await bridge.idle();
  };

  bridge.onPaused(meeting);
  await pass(seconds(20));
  assert.deepEqual(told(), [], "nothing has changed");
  store.tick(23);
  await pass(seconds(20));

  const endTrouble = server.control.trouble("PATCH /v1/meetings/:id", { status: 503 });
  meeting.paused = { reason: "manual", since: clock.now(), at: 23, keep: true };
  bridge.onPaused(meeting);
  await bridge.idle();
  endTrouble();
  await pass(seconds(20));
  delete meeting.paused;
  bridge.onPaused(meeting);
  await pass(seconds(60));
  assert.deepEqual(told(), [{ elapsed: 23 }, { paused: true }, { paused: false }]);

  store.discard(true);
  await pass(seconds(60));
  assert.equal(told().length, 3);
});

test("killed in a pause and continued, a meeting is no longer shown as paused elsewhere", async (t) => {
  const server = await aServer(t);
  const before = aComputer(t, server);
  await before.signIn("sarah@acme.example");
  const { id } = before.store.start();
  await before.record(1);
  await before.bridge.idle();
  const { cur } = before.store;
  cur!.paused = { reason: "manual", since: before.clock.now(), at: 3, keep: true };
  before.bridge.onPaused(cur!);
  before.store.save(cur!);
  await before.bridge.idle();

  const { home, tokens } = before;
  const mac = aComputer(t, server, { home, tokens, me: await before.api.getMe() });
  const meeting = mac.store.load(id);
  assert.deepEqual([meeting.status, meeting.paused], ["interrupted", undefined]);
  reopen(mac.store, meeting, { now: mac.clock.now() });
  await mac.record(1);
  await mac.bridge.idle();
  await mac.clock.advance(seconds(20));
  await mac.bridge.idle();
  const told = server.taken("PATCH /v1/meetings/:id").map((body) => JSON.parse(body).paused);
  assert.deepEqual(
    told.filter((paused) => paused !== undefined),
    [true, false],
  );
});

test("what the server makes of a meeting comes back while it records", async (t) => {
  const server = await aServer(t);
  const mac = aComputer(t, server);
  await mac.signIn("sarah@acme.example");
  const meeting = mac.store.start();
  await mac.record(3);
  await mac.bridge.idle();
  assert.equal("live" in meeting, false);
  await mac.clock.advance(seconds(2.5));
  await mac.bridge.idle();
  const live: LiveView | undefined = meeting.live;
  assert.ok(live?.cards?.length);
  assert.equal(live.rev, meeting.server?.rev);
});

test("twelve failed runs in a row leave the server alone until the next piece", async (t) => {
  const server = await aServer(t);
  const mac = aComputer(t, server);
  await mac.signIn("sarah@acme.example");
  const meeting = mac.store.start();
  await mac.record(1);
  await mac.bridge.idle();
  const endTrouble = server.control.trouble("PUT /v1/meetings/:id/segments/:seq", { status: 503 });
  const asked = () => server.requests.filter(({ route }) => route.includes("/segments/")).length;
  const before = asked();
  await mac.record(1);
  for (let minute = 0; minute < 20; minute++) {
    await mac.bridge.idle();
    await mac.clock.advance(seconds(60));
  }
  assert.equal(asked() - before, 13);
  endTrouble();
  await mac.record(1);
  await mac.bridge.idle();
  assert.deepEqual(meeting.server?.acked, [0, 1, 2]);
});
