import assert from "node:assert/strict";
import { test } from "node:test";
import { blankMeeting, type MeetingRecord, readMeeting } from "./meeting-record.ts";
import { aPiece } from "./testing/a-meeting.ts";

const line = { t: 2, text: "Good morning", sp: "A" };
const ref = { id: "2026-10-01-0900", title: "Budget", date: "Thursday, October 1, 2026" };
const item = { id: "q1", q: "Who pays?", why: "Nobody said", at: "12:04", ref, score: 0.8, auto: true };
const cardClass = { status: "numeric", verified: true, why: "cited", cite: ["m1.d0"] };
const stepCard = { kind: "ask", item };

/** With every field, and with some that only an earlier version knew. */
const everything = {
  id: "2026-11-03-0900",
  title: "Budget",
  date: "Tuesday, November 3, 2026",
  startedAt: 1793700000000,
  elapsed: 3600.5,
  status: "done",
  sys: true,
  sysError: "",
  segments: [
    {
      ...{ i: 0, file: "/m/seg-0000.wav", t0: 0, dur: 3, lines: [line], status: "done", at: 1, lang: "en" },
      ...{ engine: "server", final: true, serverOwed: true, afterCall: true, afterCallLines: [line], gen: 2 },
    },
    null,
    {
      i: 2,
      file: null,
      t0: 3,
      dur: 0,
      lines: [],
      status: "waiting",
      at: 2,
      waitFor: "engine",
      lost: 1,
      error: "x",
    },
    {
      i: 3,
      file: null,
      t0: 3,
      dur: 0,
      lines: [],
      status: "done",
      at: 3,
      pause: { seconds: 9, reason: "call" },
    },
  ],
  lang: "en",
  summary: {
    ...{ title: "Budget", topic: "Money", summary: "Less is spent.", attendees: ["Sara"] },
    ...{ topicsDiscussed: ["Costs"], tags: ["money"], decisions: ["Spend less"], risks: ["Rent"] },
    actionItems: [
      {
        task: "Pay",
        owner: "Omar",
        due: "2026-11-08",
        priority: "High",
        heard: true,
        saidBy: "A",
        ownerSpeaker: "B",
      },
      { task: "Ask", owner: null, due: null, priority: null },
    ],
    topics: [{ title: "Costs", summary: "", points: ["Rent"], speakers: ["A"], outcome: "Cut", startSec: 5 }],
    decisionsBy: ["A"],
    tagsBefore: ["cash"],
    graph: {
      topics: ["money"],
      discussed: [["money"]],
      decisions: [[]],
      actions: [[]],
      related: [["money", "rent"]],
    },
  },
  error: "",
  words: 3,
  lastSeg: true,
  detect: {
    ...{ auto: true, app: "Teams", bundle: "com.teams", countdown: "running", startedAt: 5, endedBy: "call" },
    ...{
      signals: { input_s: 8 },
      source: { app: "Teams", short: "Teams", bundle: "com.teams", surface: "native" },
    },
  },
  context: {
    ...{ org: "orrin", orgConfidence: 0.9, state: "filed", resolvedBy: "auto", account: "s@orrin.example" },
    source: { app: "Chrome", bundle: null, surface: "browser", browserProfile: "Work", windowTitle: "Meet" },
    calendarEvent: {
      ...{
        id: "e",
        title: "Budget",
        start: 1,
        end: 2,
        declined: false,
        allDay: false,
        onlineUrl: "https://meet",
      },
      ...{ onlineUrlHost: "meet", account: "s@orrin.example", calendar: "Work" },
      attendees: [{ name: "Sara", email: "s@orrin.example", domain: "orrin.example" }],
    },
    ...{ project: "kite", attendeeDomains: ["orrin.example"], orgName: "Orrin" },
    evidence: [{ kind: "account", value: "s@orrin.example", org: "orrin", w: 0.9 }],
  },
  followup: {
    ...{
      ask: [{ ...item, also: [ref] }],
      better: [{ idea: "Rent less" }],
      link: [{ item: "Rent", planned: true }],
    },
    check: [{ claim: "It is 5", note: "It was 4", basis: "record", reworded: true }],
    loose: [{ item: "Rent", held: true }],
    held: [{ kind: "ask", item, waitsFor: [ref.id] }],
    ...{
      at: 1,
      elapsed: 2,
      words: 3,
      final: true,
      off: false,
      failNote: "late",
      retryAt: 4,
      stream: [{ id: "s" }],
    },
  },
  hadSys: true,
  exportDir: "/Meetings/Budget",
  exportDue: "changes",
  written: { "Minutes.md": ["a", "b"] },
  copy: "c",
  vaultNote: { vault: "Work", file: "Budget.md" },
  audio: "/m/audio.m4a",
  owNoteId: "n",
  owNotePieces: 1,
  pending: "cloud",
  errorCode: "not_enough_speech",
  todo: { 0: true, 1: false },
  linkAsk: { asks: [{ at: 1, choices: [ref], done: true }] },
  memoryLinks: { [ref.id]: { relation: "agenda", by: "owner", at: 1, v: 1 } },
  dropped: true,
  storage: { disk: "plenty", lowAtStart: false, full: true, notSaved: 2 },
  paused: { reason: "manual", since: 1, at: 2, keep: true, app: "Phone" },
  resuming: false,
  pauses: 1,
  pausedSeconds: 9,
  audioStopped: { reason: "route_change", since: 1, at: 2, red: true },
  stoppedAfterRelaunch: { at: 2 },
  mic: { seconds: 9, activeS: 5, quietS: 4, floorDb: -60, levelDb: -30, peakDb: -9, othersQuietS: 3 },
  silence: { asking: true, deadline: 1, lastSpeechAt: 2, endSec: 3, hint: "h", lang: "ar" },
  silenceEnd: { auto: true, endSec: 3, lang: "en", at: 1, hint: "h", relaunch: true },
  silentStopped: true,
  silentSkipped: true,
  guestStopped: true,
  callEnd: { atS: 60, signal: "title" },
  live5: {
    v: 1,
    s: {
      newFrom: 1,
      n: 2,
      held: [
        {
          ...{
            id: "c",
            kind: "question",
            type: "ask",
            text: "Who?",
            at: "00:01",
            evMarks: ["00:01"],
            evT: 1,
          },
          ...{ impact: "high", g: cardClass, repeats: "m1.a0" },
        },
      ],
      shown: [{ text: "Who?", cite: null, ev: ["00:01"] }],
      queue: [
        {
          ...{ text: "Who?", cite: "m1.d0", ev: ["00:01"], dueMs: 1, type: "numeric", card: stepCard },
          ...{ item: { text: "Who?", evMarks: ["00:01"], g: cardClass }, checkedT: 1, trigT: 1 },
        },
      ],
      ...{ lastShown: null, cards: [stepCard], key: ref.id },
    },
    usd: 0.2,
  },
  server: {
    ...{ pendingId: "p", id: "s", acked: [0, 2], unread: [2], status: "done", rev: 5, user: "u", left: "l" },
    ...{
      override: true,
      isGuests: true,
      untold: true,
      imported: true,
      sttLang: "ar",
      device: "d",
    },
    sent: { orgId: null, orgState: "unsorted", resolvedBy: "auto", context: "{}", title: "Budget" },
  },
  live: {
    ...{ topic: null, topics: [{ topic: "Money", at: "00:01" }], needsAction: [{ id: "n", due: null }] },
    ...{ feed: [{ id: "f" }], rev: 2, cardsV: 1, cards: [{ id: "c", v: 1 }] },
  },
  speakers: {
    state: "done",
    list: [{ key: "A", name: "Sara", auto: true }],
    transcript: [{ t0: 0, lines: [line] }],
    lines: "A",
    pending: true,
  },
  needsAction: [{ id: "n" }],
  viewAs: null,
  timezone: "Asia/Riyadh",
  imported: true,
  finishRetry: { code: "network", n: 1, at: 5 },
  recovered: true,
  quiet: true,
  remote: true,
  fromServer: true,
  arrivedAt: 5,
  recovery: { continuedAt: 5 },
  ruled: true,
} satisfies Record<keyof Required<MeetingRecord>, unknown> & { ruled: true };

test("a stored record is read as it is, with fields that only another version knows", () => {
  const stored = JSON.stringify(everything);
  assert.equal(JSON.stringify(readMeeting(JSON.parse(stored))), stored);
});

test("a damaged field costs only itself", () => {
  const { context: _, ...blank } = blankMeeting("a");
  const piece = aPiece({ lines: [{ t: 1, text: "Yes" }] });
  const cases: [damaged: object, read: object][] = [
    [{}, {}],
    [{ title: 5, status: "asleep", startedAt: 1e300, lastSeg: "no", detect: [], lang: null }, {}],
    [{ context: "orrin", todo: { 0: true, 1: "x" }, exportDue: false }, { todo: { 0: true } }],
    [{ segments: { 0: piece }, summary: [] }, {}],
    [
      {
        segments: [
          { ...piece, dur: "3", engine: 5, later: 1 },
          null,
          7,
          { lines: [4, { text: "No" }, { t: 3 }] },
        ],
      },
      { segments: [{ ...piece, dur: 0, later: 1 }, null, aPiece({ dur: 0, lines: [{ t: 0, text: "No" }] })] },
    ],
    [{ server: { id: {}, user: "u" }, vaultNote: { vault: "V" } }, { server: { user: "u" } }],
    [
      { constructor: 5, toString: null },
      { constructor: 5, toString: null },
    ],
  ];
  for (const [damaged, read] of cases)
    assert.deepEqual(readMeeting({ id: "a", ...damaged }), { ...blank, ...read }, JSON.stringify(damaged));

  const summary = {
    summary: "Less",
    tags: [5, "money"],
    decisions: "x",
    actionItems: [{ task: "Pay", due: 5 }, {}],
  };
  const { tags, decisions, actionItems, ...others } = readMeeting({ summary })!.summary!;
  assert.deepEqual(
    [others.summary, tags, decisions, actionItems],
    ["Less", ["money"], [], [{ task: "Pay" }]],
  );
});

test("a guest's meeting of an earlier version belongs to nobody yet: the next account to sign in finds it", () => {
  const { server } = readMeeting({ server: { id: "s1", user: "guest-1", guest: true } })!;
  assert.deepEqual(server, { id: "s1" });
});

test("what is no record isn't read as one", () => {
  for (const stored of [undefined, null, "x", 5, []]) assert.equal(readMeeting(stored), undefined);
});
