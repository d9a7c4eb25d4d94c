import assert from "node:assert/strict";
import { join } from "node:path";
import test, { type TestContext } from "node:test";
import { movedClock, seconds, settle } from "../../base/testing/moved-clock.ts";
import { tempFolder } from "../../base/testing/temp-folder.ts";
import { ApiError } from "../api/api-error.ts";
import type { CardAnswer } from "../api/followup-endpoints.ts";
import { accountHash } from "./account-hash.ts";
import { type CardCommit, createCardOutbox } from "./card-outbox.ts";
import { createOutboxStore } from "./card-outbox-row.ts";

const MEETING = "0a1b2c3d-0000-4000-8000-00000000000f";
const [SARA, OMAR] = [accountHash("sara"), accountHash("omar")];
const answer = (fields: Partial<CardCommit> = {}): CardCommit => ({
  serverMeetingId: MEETING,
  cardId: "c1",
  type: "task",
  action: "ok",
  ...fields,
});
const leaving = (cardId: string, fields: Partial<CardCommit> = {}) =>
  answer({ cardId, leaves: true, ...fields });
const refusal = (status: number, reason?: string) => new ApiError("x", { status, details: { reason } });

/** An outbox whose server answers as the test says, and the one list of what happened. */
function anOutbox(t: TestContext, file = join(tempFolder(t), "outbox.json")) {
  const clock = movedClock(0);
  const events: string[] = [];
  const at = () => `${String(clock.now() / 1000).padStart(2, "0")}s`;
  const world = {
    account: SARA as string | null,
    reply: (_card: string, _answer: CardAnswer): Promise<Record<string, unknown> | null> =>
      Promise.resolve(null),
  };
  const start = () =>
    createCardOutbox({
      store: createOutboxStore(file),
      clock,
      account: () => world.account,
      api: {
        answerCard(_meeting, card, given) {
          events.push(`${at()} ${card} ${given.action}`);
          return world.reply(card, given);
        },
      },
      onChange: () => {},
      onDone: ({ cardId }, _card, gone) => events.push(`${at()} ${cardId} ${gone ? "gone" : "done"}`),
      onFailed: ({ cardId }, code) => events.push(`${at()} ${cardId} failed ${code}`),
      log: () => {},
    });
  return { clock, events, world, file, start, outbox: start(), kept: () => createOutboxStore(file).read() };
}

test("an answer that makes its card leave can be undone for a while, and only the last one", async (t) => {
  const { clock, events, outbox } = anOutbox(t);
  const first = outbox.commit(leaving("a")).entry;
  assert.equal(outbox.commit(leaving("a")).duplicate, true, "a swipe that came twice");
  await clock.advance(seconds(1));
  const { key } = outbox.commit(leaving("b")).entry;
  await clock.advance(seconds(1));
  assert.equal(outbox.undo(first.key), null);
  assert.equal(outbox.undo(key)?.cardId, "b");

  const { key: paused } = outbox.commit(leaving("c")).entry;
  await clock.advance(seconds(1));
  assert.equal(outbox.hold(paused, true), true);
  await clock.advance(seconds(10));
  outbox.hold(paused, false);
  await clock.advance(seconds(60));
  assert.deepEqual(events, ["01s a ok", "01s a done", "16s c ok", "16s c done"]);
});

test("the answers to one card go one after the other", async (t) => {
  const { events, world, outbox } = anOutbox(t);
  const replies: (() => void)[] = [];
  world.reply = () => new Promise((resolve) => replies.push(() => resolve(null)));
  outbox.commit(answer({ action: "up" }));
  outbox.commit(answer({ action: "up", undo: true }));
  outbox.commit(answer({ cardId: "c2" }));
  await settle();
  assert.deepEqual(events, ["00s c1 up", "00s c2 ok"]);
  assert.equal(outbox.pending(MEETING.toUpperCase(), "c1").length, 2);
  for (const reply of replies) reply();
  await settle();
  assert.deepEqual(events.slice(2), ["00s c1 done", "00s c2 done", "00s c1 up"]);
});

test("each kind of failure costs what it must", async (t) => {
  for (const [what, error, expected] of [
    [
      "a busy server",
      refusal(503),
      ["00s c1 ok", "01s c1 ok", "04s c1 ok", "13s c1 ok", "13s c1 failed http_503"],
    ],
    [
      "in progress",
      refusal(409, "in_progress"),
      ["00s c1 ok", "01s c1 ok", "04s c1 ok", "13s c1 ok", "13s c1 failed http_409"],
    ],
    ["a used key", refusal(409, "key_reused"), ["00s c1 ok", "00s c1 failed http_409"]],
    ["a card that left", refusal(404), ["00s c1 ok", "00s c1 gone"]],
    ["a session in renewal", refusal(401), ["00s c1 ok", "30s c1 ok"]],
    ["no connection", new ApiError("network"), ["00s c1 ok", "30s c1 ok"]],
  ] as const) {
    const { clock, events, world, outbox } = anOutbox(t);
    world.reply = () => Promise.reject(error);
    outbox.commit(answer());
    await clock.advance(seconds(45));
    assert.deepEqual(events, expected, what);
  }
});

test("answers wait for the connection and go when it returns", async (t) => {
  const { events, world, outbox, kept } = anOutbox(t);
  world.reply = () => Promise.reject(new ApiError("network"));
  outbox.commit(answer());
  await settle();
  assert.equal(kept()[0]?.phase, "offline");
  world.reply = () => Promise.resolve({});
  assert.equal(outbox.sendOwed(), 1);
  await settle();
  assert.deepEqual([events.at(-1), kept()], ["00s c1 done", []]);
});

test("a quit loses no answer, and another account neither sends nor erases it", async (t) => {
  const { events, world, outbox, start, kept } = anOutbox(t);
  outbox.commit(leaving("a"));
  outbox.commit(leaving("b", { edits: { owner: "Layla" } }));
  await settle();
  outbox.commit(leaving("c"));
  await settle();
  const owed = () => kept().map(({ account, cardId }) => [account, cardId]);
  assert.deepEqual(owed(), [[SARA, "c"]], "names that a person typed are written nowhere");

  world.account = OMAR;
  const second = start();
  assert.equal(second.sendOwed(), 0);
  second.commit(leaving("d"));
  assert.deepEqual(owed(), [
    [SARA, "c"],
    [OMAR, "d"],
  ]);
  assert.equal(second.forget(), true);

  events.length = 0;
  world.account = SARA;
  const third = start();
  const shown = third.pending(MEETING, "c").length;
  await settle();
  assert.deepEqual([shown, events], [1, []], "it shows before it goes");
  assert.equal(third.sendOwed(), 1);
  await settle();
  assert.deepEqual([events, owed()], [["00s c ok", "00s c done"], [[OMAR, "d"]]]);
});

test("an account that becomes known late still gives what it owed before", async (t) => {
  const { events, world, outbox, start } = anOutbox(t);
  outbox.commit(leaving("a"));
  world.account = null;
  const later = start();
  assert.equal(later.sendOwed(), 0);
  assert.throws(() => later.commit(answer()), { code: "unauthorized" });
  world.account = SARA;
  later.commit(answer({ cardId: "b" }));
  await settle();
  assert.deepEqual(events, ["00s a ok", "00s b ok", "00s a done", "00s b done"]);
});

test("an answer that came due while nobody was signed in goes at the return", async (t) => {
  const { clock, events, world, outbox } = anOutbox(t);
  outbox.commit(leaving("a"));
  world.account = null;
  await clock.advance(seconds(10));
  assert.deepEqual(events, []);
  world.account = SARA;
  outbox.sendOwed();
  await settle();
  assert.deepEqual(events, ["10s a ok", "10s a done"]);
});

test("what is on its way at sign-out is left to the account's return", async (t) => {
  const { events, world, outbox, kept } = anOutbox(t);
  let reply = () => {};
  world.reply = () => new Promise((resolve) => (reply = () => resolve(null)));
  outbox.commit(answer());
  await settle();
  outbox.forget();
  reply();
  await settle();
  assert.deepEqual([events, kept().length], [["00s c1 ok"], 1]);
});

test("the end of a meeting waits for held answers, but not for long", async (t) => {
  const { clock, world, outbox } = anOutbox(t);
  world.reply = () => new Promise(() => {});
  outbox.commit(leaving("a"));
  let isOver = false;
  const waited = outbox.flushAndWait().then(() => (isOver = true));
  await clock.advance(seconds(1));
  assert.equal(isOver, false);
  await clock.advance(seconds(1));
  await waited;
});

test("an answer that can't be sent is refused at once", (t) => {
  const { outbox } = anOutbox(t);
  for (const bad of [{ cardId: "-x" }, { action: "Ok" }, { serverMeetingId: "local" }])
    assert.throws(() => outbox.commit(answer(bad)), { code: "bad_request" });
});
