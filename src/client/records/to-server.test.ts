import assert from "node:assert/strict";
import test from "node:test";
import { unsortedContext } from "../../record/index.ts";
import { aMeeting, aPiece } from "../../record/testing/a-meeting.ts";
import type { Me } from "../api/account-shapes.ts";
import { segmentBody } from "./segment-body.ts";
import { context, filing, source, toCreate, toImport } from "./to-server.ts";

const me: Me = {
  user: { id: "u1", kind: "account" },
  organisations: [
    { id: "o1", slug: "acme", name: "Acme", kind: "company" },
    { id: "o2", slug: "home", name: "Home", kind: "personal" },
  ],
};
const withDefault: Me = { ...me, user: { ...me.user, onboarding: { defaultOrgId: "o2" } } };
const filed = (org: string, state: "filed" | "suggested" = "filed") =>
  ({ ...unsortedContext(), org, state, resolvedBy: "user" }) as const;

test("a meeting is filed as its record says, whatever the account's default is", () => {
  const nowhere = { orgId: null, orgState: "unsorted" };
  for (const [what, account, where, expected] of [
    ["filed", withDefault, filed("acme"), { orgId: "o1", orgState: "filed", resolvedBy: "user" }],
    ["suggested", me, filed("acme", "suggested"), { orgId: "o1", orgState: "suggested", resolvedBy: "user" }],
    ["no context", withDefault, null, { ...nowhere, resolvedBy: "auto" }],
    ["another account's organisation", withDefault, filed("globex"), { ...nowhere, resolvedBy: "user" }],
    ["signed out", null, filed("acme"), { ...nowhere, resolvedBy: "user" }],
  ] as const)
    assert.deepEqual(filing({ context: where }, account), expected, what);
});

test("only what the server needs of the surroundings leaves the computer", () => {
  const surroundings = {
    ...filed("acme"),
    source: { app: null, bundle: "b", surface: "window", windowTitle: "Secret plan" },
    account: "me@acme.example",
    evidence: [{ kind: "domain", value: "acme.example", org: "acme", w: 1 }],
    orgConfidence: 3,
    calendarEvent: {
      title: "Budget",
      attendees: [
        { name: "Sara", email: " Sara@ACME.example " },
        { name: "Omar", email: "" },
      ],
    },
  };
  const record = aMeeting({
    context: surroundings,
    sys: false,
    detect: { auto: true, source: { app: "Calls", surface: "native" } },
  });
  assert.deepEqual(context(record), {
    calendarTitle: "Budget",
    attendees: [
      { name: "Sara", email: "sara@acme.example" },
      { name: "Omar", email: null },
    ],
    orgConfidence: 1,
  });
  assert.deepEqual(source(record), { capture: "mic", app: "Calls", surface: null, auto: true });
  assert.equal(context(aMeeting()), null);
});

test("a creation names the id that was chosen for it, whatever else is missing", () => {
  const record = aMeeting({ server: { pendingId: "p" }, status: "recording", startedAt: Number.NaN });
  const body = toCreate(record, me);
  assert.deepEqual(
    [body.id, body.localId, body.startedAt, body.status],
    ["p", record.id, "1970-01-01T00:00:00.000Z", "recording"],
  );
  assert.equal(toCreate(aMeeting(), me).status, "transcribing");
});

test("an import carries the minutes and the links that the server can follow, and nothing that was said", () => {
  const record = aMeeting({
    segments: [aPiece({ lines: [{ t: 0, text: "a secret" }] })],
    todo: { 0: true, 1: false },
    memoryLinks: {
      known: { relation: "agenda", by: "owner", at: 5, v: 1 },
      unknown: { relation: "related", by: "owner", at: 6, v: 1 },
    },
  });
  const body = toImport(record, (id) => (id === "known" ? "s1" : undefined), me);
  assert.deepEqual(body.memoryLinks, { s1: { relation: "agenda", by: "owner", at: 5 } });
  assert.deepEqual(body.todo, { 0: true, 1: false });
  assert.doesNotMatch(JSON.stringify(body), /secret/);
});

test("pieces keep to the server's limits", () => {
  const lines = (n: number) => Array.from({ length: n }, (_, t) => ({ t, text: `w${t}` }));
  const long = segmentBody(aPiece({ t0: -2, dur: 75, lines: lines(42), engine: "cohere" }), 12.6);
  assert.deepEqual(
    [long.t0, long.dur, long.rank, long.elapsed, long.lines.length],
    [0, 60, "device-turbo", 13, 40],
  );
  assert.deepEqual(long.lines[39], { t: 39, text: "w39 w40 w41" });

  const failed = segmentBody(aPiece({ t0: 7, status: "error", lines: lines(1) }));
  assert.deepEqual(failed, { t0: 7, dur: 3, lines: [] });

  const pause = { seconds: 90_000, reason: "lunch" as "manual" };
  assert.deepEqual(segmentBody(aPiece({ dur: 0, pause })), {
    t0: 0,
    dur: 0,
    lines: [],
    pause: { seconds: 86_400, reason: "manual" },
  });
});
