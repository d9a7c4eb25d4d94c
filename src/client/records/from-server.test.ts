import assert from "node:assert/strict";
import test from "node:test";
import { defaultTitle } from "../../record/index.ts";
import { aMeeting, aPiece } from "../../record/testing/a-meeting.ts";
import { liveStateIn } from "../answers/live-state.ts";
import { meetingIn } from "../answers/meeting.ts";
import { sharedIn } from "../answers/meeting-rows.ts";
import { speakersIn, transcriptIn } from "../answers/speakers.ts";
import { applyLive } from "./live-state.ts";
import { createMinutesMapping } from "./minutes.ts";
import { applyLineSpeakers, applyServerTranscript } from "./speakers.ts";

const ids = (serverId: string) => (serverId === "s1" ? "local-1" : undefined);
const aServerMeeting = (fields: object = {}) => meetingIn({ id: "m1", status: "done", rev: 4, ...fields });
const minutes = (summary: object | null, fields: object = {}) => aServerMeeting({ summary, ...fields });

test("the live state replaces the last one whole, with this computer's ids", () => {
  const record = aMeeting();
  const item = (id: string) => ({ q: "?", ref: { id, title: "t", date: "d" } });
  const state = liveStateIn({
    rev: 3,
    topic: "Budget",
    followup: { ask: [item("s1"), null], held: [{ kind: "ask", item: item("s2") }] },
    failNote: "Paused",
    linkAsks: [{ choices: [{ id: "s1", title: "t", date: "d" }] }],
    memoryLinks: { s1: { relation: "related" }, s2: { relation: "agenda" } },
    feed: [item("s1")],
    viewAs: "finance",
    cards: Array.from({ length: 250 }, (_, i) => ({ id: `c${i}` })),
  });
  applyLive(record, state, ids);
  assert.deepEqual(record.followup, {
    ask: [item("local-1")],
    better: [],
    check: [],
    link: [],
    loose: [],
    held: [{ kind: "ask", item: item("s2") }],
    failNote: "Paused",
  });
  assert.deepEqual(record.linkAsk, {
    asks: [{ at: 0, choices: [{ id: "local-1", title: "t", date: "d" }] }],
  });
  assert.deepEqual(Object.keys(record.memoryLinks!), ["local-1", "s2"]);
  assert.equal(record.viewAs, "finance");
  assert.equal(record.live?.cards?.length, 200);

  applyLive(record, liveStateIn({ rev: 4, cardsV: 2, cards: [{}] }), ids);
  assert.deepEqual(record.live, { topic: null, topics: [], needsAction: [], feed: [], rev: 4 });
  assert.equal(record.viewAs, "finance", "an answer that says nothing of it changes nothing");
});

test("minutes arrive checked and cut", () => {
  const { applyMinutes } = createMinutesMapping();
  const record = aMeeting({ title: defaultTitle("ar"), pending: "cloud", errorCode: "old" });
  const summary = {
    title: "x".repeat(300),
    decisions: ["Go", "Stay"],
    decisionsBy: ["A", "nobody"],
    actionItems: [
      { task: "" },
      "text",
      { task: "Call", priority: "urgent", due: "2026-11-03T10", saidBy: "b" },
    ],
    tags: Array(20).fill("t"),
  };
  applyMinutes(record, minutes(summary, { pending: "unsorted", errorCode: "Not-Code", lang: "fr" }), ids);
  assert.equal(record.title.length, 200);
  assert.deepEqual(record.summary, {
    title: "x".repeat(200),
    topic: "",
    summary: "",
    attendees: [],
    topicsDiscussed: [],
    tags: Array(12).fill("t"),
    decisions: ["Go", "Stay"],
    decisionsBy: ["A", null],
    actionItems: [{ task: "Call", owner: null, due: "2026-11-03", priority: null }],
    risks: [],
  });
  assert.deepEqual([record.pending, record.errorCode, record.lang], ["context", undefined, ""]);

  const short = { ...summary, decisionsBy: ["A"] };
  applyMinutes(record, minutes(short, { errorCode: "not_enough_speech" }), ids);
  assert.equal(
    record.summary?.decisionsBy,
    undefined,
    "nobody is named when it isn't clear for which decision",
  );
  assert.deepEqual([record.pending, record.errorCode], [undefined, "not_enough_speech"]);
});

test("an answer without minutes never takes the place of minutes", () => {
  const { applyMinutes } = createMinutesMapping();
  const record = aMeeting({ summary: null });
  applyMinutes(record, minutes({ decisions: ["Go"] }), ids);
  for (const none of [null, {}, { title: "", tags: [], actionItems: [{}] }]) {
    applyMinutes(record, minutes(none), ids);
    assert.deepEqual(record.summary?.decisions, ["Go"]);
  }
});

test("why a meeting has no minutes yet stays until the server's copy is finished", () => {
  const { applyMinutes } = createMinutesMapping();
  const record = aMeeting({ summary: null, error: "No connection." });
  applyMinutes(record, minutes(null, { status: "interrupted" }), ids);
  assert.equal(record.error, "No connection.");
  applyMinutes(record, minutes(null), ids);
  assert.equal(record.error, "");
});

test("minutes that are held back here stay marked as held until there are any", () => {
  const { applyMinutes } = createMinutesMapping();
  const record = aMeeting({ summary: null, pending: "local" });
  applyMinutes(record, minutes(null, { error: "No speech was detected in this recording." }), ids);
  assert.deepEqual([record.pending, record.error], ["local", ""]);
  applyMinutes(record, minutes({ decisions: ["Go"] }), ids);
  assert.equal(record.pending, undefined);
});

test("a tick stays with its task in new minutes, unless the server says what is done", () => {
  const { applyMinutes } = createMinutesMapping();
  const tasks = (...names: string[]) => ({ actionItems: names.map((task) => ({ task })) });
  const record = aMeeting({ summary: null });
  applyMinutes(record, minutes(tasks("Pay", "Call"), { todo: { 1: true } }), ids);
  applyMinutes(record, minutes(tasks("Call", "Pay")), ids);
  assert.deepEqual(record.todo, { 0: true });
  applyMinutes(record, minutes(tasks("Call", "Pay"), { todo: { 1: true } }), ids);
  assert.deepEqual(record.todo, { 1: true });
});

test("minutes leave alone what belongs to the owner and to the sync", () => {
  const { applyMinutes } = createMinutesMapping();
  const record = aMeeting({
    title: "Mine",
    todo: { 0: true },
    server: { id: "m1", user: "u1", acked: [0, 1], rev: 1 },
  });
  applyMinutes(record, minutes({ title: "Theirs" }), ids);
  assert.deepEqual([record.title, record.todo], ["Mine", { 0: true }]);
  assert.deepEqual(record.server, { id: "m1", user: "u1", acked: [0, 1], rev: 4, status: "done" });
});

test("what names other meetings is remembered, never written into the record", () => {
  const { applyMinutes, decisionHistory, minutesCards } = createMinutesMapping();
  const prior = (priorKey: string) => ({ index: 0, status: "changed", prior: { meetingId: "s9", priorKey } });
  const extra = { decisionHistory: [prior("k1"), prior("k2")], cards: [{ id: "c" }] };
  const record = applyMinutes(aMeeting(), minutes({}, extra), ids);
  assert.doesNotMatch(JSON.stringify(record), /s9/);
  decisionHistory.strip("s9", "k1");
  assert.deepEqual(decisionHistory.get("m1"), [prior("k2")]);
  assert.deepEqual(minutesCards.get("m1"), [{ id: "c" }]);

  applyMinutes(aMeeting(), aServerMeeting(), ids);
  assert.notEqual(decisionHistory.get("m1"), null, "an answer without minutes says nothing of them");
  applyMinutes(aMeeting(), minutes({}), ids);
  assert.deepEqual([decisionHistory.get("m1"), minutesCards.get("m1")], [null, null]);

  for (let i = 0; i <= 200; i++) applyMinutes(aMeeting(), minutes({}, { ...extra, id: `n${i}` }), ids);
  assert.equal(minutesCards.get("n0"), null);
  assert.notEqual(minutesCards.get("n1"), null);
});

test("speakers are taken by their keys, each once", () => {
  const speakers = [
    { key: "A", name: " Sara ", auto: true },
    { key: "A" },
    { key: "b" },
    { key: "S27" },
    { key: "S1234" },
  ];
  assert.deepEqual(speakersIn({ speakers }), {
    state: "done",
    list: [{ key: "A", name: "Sara", auto: true }, { key: "S27" }],
  });
  assert.equal(speakersIn({}), undefined);
  assert.deepEqual(speakersIn({ speakersState: "processing" }), { state: "processing", list: [] });
});

test("a new speakers' state keeps the marks that still hold", () => {
  const { applyMinutes } = createMinutesMapping();
  const transcript = [aPiece({ lines: [{ t: 0, text: "hi" }] })];
  const record = aMeeting({ speakers: { state: "done", lines: "A@1", pending: true, transcript } });
  applyMinutes(record, aServerMeeting(), ids);
  assert.equal(record.speakers?.state, "done", "an older server says nothing of speakers");
  applyMinutes(record, aServerMeeting({ speakersState: "processing" }), ids);
  assert.deepEqual(record.speakers, { state: "processing", list: [], lines: "A@1", pending: true });
  applyMinutes(record, aServerMeeting({ speakersState: "failed" }), ids);
  assert.deepEqual(record.speakers, { state: "failed", list: [], lines: "A@1" });
});

test("the record's own lines learn who spoke, by place or else by time", () => {
  const line = (t: number, sp?: string) => ({ t, text: "x", ...(sp && { sp }) });
  const said = (t: number, speaker: string | null) => ({ t, text: "y", speaker });
  const record = aMeeting({
    segments: [
      aPiece({ i: 0, lines: [line(9), line(1)] }),
      null,
      aPiece({ i: 2, lines: [line(10), line(18), line(15)] }),
      aPiece({ i: 3, lines: [line(30, "C")] }),
    ],
  });
  const groups = transcriptIn([
    { seq: 2, t0: 10, lines: [said(11, "A"), said(19, "B")] },
    { seq: 0, t0: 0, lines: [said(1, "A"), said(9, null)] },
  ]);
  applyLineSpeakers(record, groups);
  assert.deepEqual(
    record.segments.map((piece) => piece?.lines.map(({ sp }) => sp)),
    [["A", undefined], undefined, ["A", "B", "A"], [undefined]],
  );
});

test("the server's transcript is kept once its speakers are final", () => {
  const lines = (n: number) => Array.from({ length: n }, () => ({ t: 1, text: " hi ", speaker: "A" }));
  const pause = { seconds: 60, reason: "call" as const };
  const groups = transcriptIn([
    { seq: 5, t0: 50, pause },
    { seq: 1, t0: 10, lines: lines(4000) },
    { seq: 2, t0: 20, lines: lines(3000) },
    { seq: 3, t0: 30, lines: lines(1) },
  ]);
  const record = aMeeting({ speakers: { state: "processing" } });
  applyServerTranscript(record, groups);
  assert.equal(record.speakers?.transcript, undefined);
  record.speakers = { state: "done" };
  applyServerTranscript(record, groups);
  const kept = record.speakers.transcript!;
  assert.deepEqual(
    kept.map(({ lines, pause }) => pause ?? lines.length),
    [4000, 2000, pause],
  );
  assert.deepEqual(kept[0]?.lines[0], { t: 1, text: "hi", sp: "A" });
  applyServerTranscript(record, transcriptIn([{ seq: 5, t0: 50, pause }]));
  assert.deepEqual(record.speakers, { state: "done" }, "nobody says anything in it");
});

test("who shared a meeting, and nothing for the account's own", () => {
  assert.equal(sharedIn(null), undefined);
  assert.deepEqual(sharedIn({ by: { name: "Sara" }, at: 5, access: "write" }), {
    by: { name: "Sara", email: "" },
    at: null,
    access: "read",
    filedOrgId: null,
  });
});
