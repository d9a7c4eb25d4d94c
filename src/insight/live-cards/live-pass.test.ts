import assert from "node:assert/strict";
import { test } from "node:test";
import { createPi } from "../../minutes/index.ts";
import type { LiveCardState, MeetingRecord } from "../../record/index.ts";
import { scrubLiveCards } from "../earlier-meetings/gone-meetings.ts";
import { anEarlierMeeting } from "../testing/an-earlier-meeting.ts";
import { type Script, scripted } from "../testing/scripted-model.ts";
import { est, modeOf, pass, usdOf } from "./live-pass.ts";

const earlier = [anEarlierMeeting({ title: "R".repeat(100) })];
const found = { same: true, said: "open 50 branches", rec: "Open 40 branches", differs: true };
const script: Script = {
  detect: [{ kind: "question", type: "conflict", text: "50 branches, not 40", at: "00:00", rec: "m1.d0" }],
  verify: { p1: found },
};

function recording() {
  const lines = [
    { t: 0, text: "So we open 50 branches" },
    { t: 5, text: "In spring" },
  ];
  const meeting = { segments: [null, { lines }] } as unknown as MeetingRecord;
  const run = (answers: Script, changes: Partial<Parameters<typeof pass>[0]> = {}) => {
    const model = scripted(answers);
    const ask = (system: string, user: string) => {
      const id = /"id":"(p\d+)"/.exec(user.split("TASK verify")[1] ?? "")?.[1];
      const request = { system, user };
      return id ? model.call("verify", request, { temperature: 0, item: id }) : model.call("detect", request);
    };
    return pass({
      meeting,
      earlier,
      ms: 90_000,
      ask,
      now: () => 0,
      isWanted: () => true,
      isGone: () => false,
      ...changes,
    });
  };
  return { meeting, run };
}

test("a pass gives every card so far, and keeps its state and cost with the meeting", async () => {
  const { meeting, run } = recording();
  meeting.live5 = { v: 2, s: "of a later version", usd: 5 } as unknown as LiveCardState;
  const first = await run(script);
  assert.deepEqual(first?.card.check[0]?.ref, { id: "rollout", title: "R".repeat(80), date: "2026-11-02" });
  assert.equal(first.counts.numShown, 1);
  assert.equal(meeting.live5.v, 1);
  assert.equal(first.counts.costMicros, Math.round(meeting.live5.usd * 1e6));
  assert.equal((await run({}))?.card.check.length, 1);
});

test("a pass that fails or is no longer wanted leaves the record as it was", async () => {
  const { meeting, run } = recording();
  await assert.rejects(run({ detect: new Error("summary timed out") }), /summary timed out/);
  let asked = 0;
  assert.equal(await run(script, { isWanted: () => asked++ < 1 }), null);
  assert.equal(meeting.live5, undefined);
});

test("a model that really hangs fails one pass, and the next reads the same lines", async () => {
  const { meeting, run } = recording();
  let wait = 60_000;
  const hang = "setTimeout(() => console.log('{}'), Number(process.env.WAIT))";
  const ask = createPi({
    program: [process.execPath, "-e", hang, "--"],
    environment: () => ({ env: { ...process.env, WAIT: String(wait) }, cloud: false }),
  });
  await assert.rejects(run({}, { ask, ms: 300 }), /summary timed out/);
  assert.equal("live5" in meeting, false);
  wait = 50;
  assert.equal((await run({}, { ask }))?.counts.calls, 1);
  assert.equal(meeting.live5?.s?.newFrom, 5);
});

test("a deleted meeting takes its cards along, also when it goes while the model answers", async () => {
  const { meeting, run } = recording();
  const isGone = (id: string) => id === "rollout";
  assert.deepEqual((await run(script, { isGone }))?.card.check, []);
  assert.doesNotMatch(JSON.stringify(meeting.live5), /40/);

  const other = recording();
  await other.run(script);
  assert.equal(
    scrubLiveCards(other.meeting, () => false),
    false,
  );
  assert.equal(scrubLiveCards(other.meeting, isGone), true);
  assert.doesNotMatch(JSON.stringify(other.meeting.live5), /40/);
  assert.equal(scrubLiveCards(other.meeting, isGone), false);
});

test("what a request costs, and which engine the owner chose", () => {
  assert.equal(est("ا".repeat(250)), 100);
  const cost = usdOf({ system: "x".repeat(1999), user: "x".repeat(2000) }, "x".repeat(400));
  assert.equal(cost.toFixed(10), "0.0001554000");
  const modes = { " All ": "all", contradictions: "contradiction", h4: "h5", "": "h5" };
  for (const [value, mode] of Object.entries(modes)) assert.equal(modeOf(value), mode);
});
