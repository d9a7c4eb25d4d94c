import assert from "node:assert/strict";
import { createHash } from "node:crypto";
import {
  appendFileSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { type TestContext, test } from "node:test";
import { minutes, seconds } from "../../base/testing/moved-clock.ts";
import { until } from "../../base/testing/until.ts";
import { testStore } from "../../meetings/testing/test-store.ts";
import type { MeetingRecord } from "../../record/index.ts";
import { aMeeting } from "../../record/testing/a-meeting.ts";
import { filesOf, toM4a } from "../../recorder/index.ts";
import { aacFrames } from "../../recorder/testing/aac-frames.ts";
import { Reply } from "../testing/scripted-server.ts";
import { testApi } from "../testing/test-api.ts";
import { createSpeakersUpload } from "./speakers-upload.ts";

const MIB = 1024 * 1024;
const HOUR = minutes(60);
const sound = Buffer.concat(aacFrames(2));

/** Finished meetings with whole recordings, and a server that takes them after it has given its `answers`. */
async function uploading(t: TestContext, speakers: object = { available: true }) {
  const { store, clock } = testStore(t);
  const held = { bytes: Buffer.alloc(0), total: 0, sha256: "" };
  const answers: Reply[] = [];
  const { api, server } = await testApi(t, ({ route, query, body }) => {
    if (route === "GET /v1/config") return { speakers };
    const answer = answers.shift();
    if (answer) return answer;
    if (route.startsWith("POST")) {
      const { bytes, sha256 } = body as { bytes: number; sha256: string };
      Object.assign(held, { total: bytes, sha256 });
    }
    if (route.startsWith("PUT")) {
      if (Number(query.offset) !== held.bytes.length) return conflict({ received: held.bytes.length });
      held.bytes = Buffer.concat([held.bytes, body as Buffer]);
    }
    const received = held.bytes.length;
    return { state: received === held.total ? "processing" : "uploading", received };
  });
  const told: string[] = [];
  const facts = { gate: "open" as "open" | "wait" | "closed", isSignedIn: true };
  const job = createSpeakersUpload({
    api,
    store,
    clock,
    gate: () => facts.gate,
    isSignedIn: () => facts.isSignedIn,
    onState: (_, state) => told.push(`speakers ${state}`),
    report: (_event, { state, code }) => told.push([state, code].filter(Boolean).join(" ")),
  });
  t.after(job.stop);

  function recorded({ age = 0, ...fields }: Partial<MeetingRecord> & { age?: number } = {}) {
    const meeting = aMeeting({ server: { id: "known" }, ...fields });
    const files = filesOf(store.dir(meeting.id));
    mkdirSync(store.dir(meeting.id), { recursive: true });
    store.save(meeting);
    writeFileSync(files.aac, sound);
    const at = (clock.now() - age) / 1000;
    utimesSync(files.aac, at, at);
    return { meeting, files, left: () => readdirSync(store.dir(meeting.id)).filter(isRecording) };
  }
  /** The same with the file that a normal end makes. */
  function finished(fields?: Parameters<typeof recorded>[0]) {
    const made = recorded(fields);
    assert.ok(toM4a(made.files.aac, made.files.m4a).ok);
    rmSync(made.files.aac);
    const at = clock.now() / 1000;
    utimesSync(made.files.m4a, at, at);
    return made;
  }
  const calls = () => server.routes().filter((route) => route !== "GET /v1/config").length;
  return { job, store, clock, held, answers, told, facts, server, recorded, finished, calls };
}

const isRecording = (name: string) => name.startsWith("recording");
const refusal = (status: number, code?: string, details?: object) =>
  new Reply(status, { error: { code, details } });
const conflict = (details?: object) => refusal(409, "conflict", details);

test("a recording of 10 MiB goes on from where the server stands", async (t) => {
  const { job, held, answers, told, server, finished } = await uploading(t);
  const { files, left } = finished();
  appendFileSync(files.m4a, Buffer.alloc(10 * MIB, "voices"));
  const whole = readFileSync(files.m4a);
  held.bytes = whole.subarray(0, 6 * MIB);
  const there = { state: "uploading", received: 6 * MIB, chunkMaxBytes: MIB / 8 };
  answers.push(new Reply(200, there), conflict({ received: 6 * MIB }));
  await job.kick();
  const puts = server.seen.filter(({ route }) => route.startsWith("PUT")).map(({ query }) => query.offset);
  // A no that comes meanwhile holds back all but one part.
  const parts = Array.from({ length: 16 }, (_, part) => 6 * MIB + MIB / 8 + part * (MIB / 4));
  assert.deepEqual(puts, [6 * MIB, 6 * MIB, ...parts].map(String));
  assert.ok(held.bytes.equals(whole));
  const start = server.seen.find(({ route }) => route.startsWith("POST"))!.body as Record<string, unknown>;
  assert.equal(start.sha256, createHash("sha256").update(whole).digest("hex"));
  assert.deepEqual([start.bytes, Math.round(Number(start.seconds))], [whole.length, 2]);
  assert.deepEqual([told, left()], [["sent", "speakers processing"], []]);
});

test("each refusal decides over the file and when the next attempt comes", async (t) => {
  const cases: [what: string, answers: Reply[], told: string, againMs: number | "deleted"][] = [
    ["the consent was taken back", [refusal(403, "consent_required")], "dropped consent", "deleted"],
    ["the meeting was deleted", [refusal(404)], "dropped not_found", "deleted"],
    ["no speakers on this server", [refusal(501)], "dropped off", "deleted"],
    ["the End is on its way", [conflict({ status: "recording" })], "retry conflict", seconds(5)],
    ["busy for long", [refusal(429, undefined, { retryAfterS: 900 })], "retry rate_limited", seconds(600)],
    ["busy", [refusal(429)], "retry rate_limited", seconds(5)],
    ["unwell", [refusal(503)], "retry server", seconds(5)],
    ["no reason", [refusal(418)], "retry refused", seconds(5)],
    [
      "a digest that never fits",
      [0, 1, 2].flatMap(() => [
        new Reply(200, { state: "uploading", received: 0 }),
        refusal(400, "bad_request", { field: "sha256" }),
      ]),
      "dropped hash",
      "deleted",
    ],
  ];
  for (const [what, answers, told, againMs] of cases) {
    const is = await uploading(t);
    const { left } = is.finished();
    is.answers.push(...answers);
    await is.job.kick();
    assert.equal(is.told[0], told, what);
    assert.equal(left().length > 0, againMs !== "deleted", what);
    if (againMs === "deleted") continue;
    const calls = is.calls();
    await is.clock.advance(againMs * 0.7);
    assert.equal(is.calls(), calls, what);
    await is.clock.advance(againMs * 0.31);
    await until(() => is.told.includes("speakers processing"), `${what}: the next attempt`);
    assert.deepEqual(left(), [], what);
  }
});

test("a recording refused for no known reason is given up at the fifth attempt", async (t) => {
  const { job, answers, told, finished } = await uploading(t);
  finished();
  answers.push(...Array.from({ length: 5 }, () => refusal(418)));
  for (let n = 0; n < 5; n++) await job.kick();
  assert.deepEqual(told.slice(-2), ["dropped refused", "speakers none"]);
});

test("what may not go yet waits, and what may never go is deleted unsent", async (t) => {
  const { job, store, clock, facts, told, calls, finished } = await uploading(t);
  const { meeting, left } = finished();
  const waits: (() => void)[] = [
    () => Object.assign(facts, { gate: "wait" }),
    () => Object.assign(facts, { gate: "open", isSignedIn: false }),
    () => {
      facts.isSignedIn = true;
      store.cur = aMeeting({ id: "another", status: "recording" });
    },
    () => {
      store.cur = null;
      meeting.status = "interrupted";
    },
  ];
  for (const wait of waits) {
    wait();
    await job.kick();
  }
  assert.deepEqual([calls(), left()], [0, ["recording.m4a"]]);
  Object.assign(facts, { gate: "closed" });
  meeting.status = "done";
  await clock.advance(minutes(5));
  await until(() => told.length === 2, "the pass after five minutes");
  assert.deepEqual([calls(), told], [0, ["dropped gate", "speakers none"]]);
});

test("a stream that a crash left is sent once its meeting has minutes, and no later than three days", async (t) => {
  const { job, told, held, recorded } = await uploading(t);
  const unfinished = recorded({ id: "unfinished", status: "interrupted" });
  const old = recorded({ id: "old", age: 73 * HOUR });
  const late = recorded({ id: "late", age: 71 * HOUR });
  await job.kick();
  assert.deepEqual(told, ["dropped expired", "sent", "speakers processing"]);
  assert.ok(held.bytes.length > 0);
  assert.deepEqual([unfinished.left(), old.left(), late.left()], [["recording.aac"], [], []]);
});

test("whether a meeting keeps a whole recording follows what the server takes", async (t) => {
  const cases: [speakers: object, wanted: boolean][] = [
    [{ available: true, formats: ["audio/mp4"] }, true],
    [{ available: true, formats: ["audio/ogg"] }, false],
    [{ available: false }, false],
  ];
  for (const [speakers, wanted] of cases) {
    const { job } = await uploading(t, speakers);
    assert.equal(job.wanted(), true, "not known yet");
    await job.refresh();
    assert.equal(job.wanted(), wanted);
  }
});
