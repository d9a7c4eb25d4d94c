import assert from "node:assert/strict";
import test from "node:test";
import { unsortedContext } from "../../record/index.ts";
import type { Me, Organisation } from "../api/account-shapes.ts";
import { combine, computeOrgGate, meetingGate, orgGate, withConsent } from "./consent-gates.ts";
import { guestLeft, sampleKept } from "./guest-quota.ts";

const org = (fields: Partial<Organisation> = {}): Organisation => ({
  id: "o1",
  slug: "acme",
  name: "Acme",
  kind: "company",
  ...fields,
});
const account = (...organisations: Organisation[]): Me => ({
  user: { id: "u1", kind: "account" },
  organisations,
});

test("an organisation's gate follows its policy and the person's answer", () => {
  for (const [fields, gate, overridable] of [
    [{ member: false, consent: true }, "local", false],
    [{ cloudPolicy: "no", consent: true }, "local", false],
    [{ kind: "personal", cloudPolicy: "no" }, "local", true],
    [{ kind: "personal", cloudPolicy: "no", consent: true }, "open", true],
    [{ consent: false }, "local", true],
    [{ cloudPolicy: "ask" }, "cloud", true],
    [{ cloudPolicy: "later" as "ask" }, "local", true],
    [{}, "open", true],
  ] as const)
    assert.deepEqual(computeOrgGate(org(fields)), { gate, overridable }, JSON.stringify(fields));
});

test("the server's word on a gate wins where it is one", () => {
  assert.equal(orgGate(org({ cloudPolicy: "ask", gate: "open" })).gate, "open");
  assert.equal(orgGate(org({ cloudPolicy: "ask", gate: "maybe" as "open" })).gate, "cloud");
});

test("a filed meeting has its organisation's gate; another one goes only where every gate leads to one place", () => {
  const context = { ...unsortedContext(), org: "acme", state: "filed" as const };
  const closed = org({ cloudPolicy: "no" });
  const other = (fields: Partial<Organisation>) =>
    org({ id: "o2", slug: "home", kind: "personal", ...fields });
  const unfiled = { context: null };
  for (const [what, meeting, me, expected] of [
    ["filed", { context }, account(org(), closed), { gate: "open", overridable: true, orgId: "o1" }],
    ["unknown slug", { context }, account(other({})), { gate: "local", overridable: false, orgId: null }],
    ["signed out", { context }, null, { gate: "local", overridable: false, orgId: null }],
    ["of the server", { orgId: "o1" }, account(closed), { gate: "local", overridable: false, orgId: "o1" }],
    ["no organisations", unfiled, account(), { gate: "unsorted", overridable: true, orgId: null }],
    [
      "two places",
      unfiled,
      account(org({ processingGroup: 1 }), other({ processingGroup: 2 })),
      { gate: "unsorted", overridable: true, orgId: null },
    ],
    [
      "one place",
      unfiled,
      account(org({ processingGroup: 3 }), other({ processingGroup: 3 })),
      { gate: "open", overridable: true, orgId: null },
    ],
    [
      "one is closed",
      unfiled,
      account(closed, other({})),
      { gate: "unsorted", overridable: false, orgId: null },
    ],
  ] as const)
    assert.deepEqual(meetingGate(meeting, me), expected, what);
});

test("minutes are held when either side is closed", () => {
  for (const [local, server, expected] of [
    ["cloud", "open", "cloud"],
    [null, { gate: "open" }, undefined],
    [null, null, undefined],
    [null, "unsorted", "context"],
    [null, "cloud", "cloud"],
    [null, "paused", "local"],
  ] as const)
    assert.equal(combine(local, server), expected);
});

test("an answer opens or closes the gate at once, except where the company said no", () => {
  const me = account(org({ cloudPolicy: "ask", gate: "cloud" }), org({ slug: "shut", cloudPolicy: "no" }));
  const gates = (answered: Me) => answered.organisations.map(({ gate }) => gate);
  assert.deepEqual(gates(withConsent(me, "acme", true)), ["open", undefined]);
  assert.deepEqual(gates(withConsent(me, "shut", true)), ["cloud", "local"]);
});

test("a guest's free meetings", () => {
  const left = (guestMeetingsLeft: number | null, id = "g"): Me => ({
    ...account(),
    user: { id, kind: "guest", guestMeetingsLeft },
  });
  assert.deepEqual([guestLeft(account()), guestLeft(left(3)), guestLeft(left(null))], [null, 3, null]);
  assert.equal(sampleKept(left(0), left(1)), true);
  assert.equal(sampleKept(left(null), left(1)), true);
  assert.equal(sampleKept(left(1), left(1)), false);
  assert.equal(sampleKept(left(0), left(1, "other")), false);
});
