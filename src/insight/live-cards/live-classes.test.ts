import assert from "node:assert/strict";
import { test } from "node:test";
import type { CandidateClass } from "../../record/index.ts";
import { anEarlierMeeting } from "../testing/an-earlier-meeting.ts";
import { classify, ground, numbersSupported, selfRepair, typeOf } from "./live-classes.ts";
import { liveLines } from "./live-lines.ts";
import type { Opportunity } from "./live-prompts.ts";
import { recordsOf } from "./memory-records.ts";

const earlier = anEarlierMeeting({
  open: [
    { task: "Sign the lease contract", owner: "Sara" },
    { task: "Call the bank", owner: "Khalid" },
  ],
});
const records = recordsOf([earlier]);
const opportunity: Opportunity = {
  kind: "question",
  type: "conflict",
  text: "50 branches, not 40",
  at: "00:20",
  ev: [],
  rec: "m1.d0",
  impact: "normal",
  owner: "na",
};

test("an opportunity must rest on a line, a record and numbers that are there", () => {
  const lines = liveLines([
    { t: 10, text: "The branches in spring" },
    { t: 20, text: "So 50 branches" },
    { t: 30, text: "Fine with me" },
  ]);
  const cases: [string, Partial<Opportunity>, number, string | null][] = [
    ["as said", {}, 15, "00:20"],
    ["a mark that names no line", { at: "0:20" }, 15, null],
    ["no mark", { at: "", ev: ["00:10"] }, 15, null],
    ["an old line, with its words in a new one", { at: "00:10" }, 15, "00:20 00:10"],
    ["an old line, with its words in none", { at: "00:10", text: "Spring" }, 25, "00:30 00:10"],
    ["a record that doesn't exist", { rec: "m1.d7" }, 15, null],
    ["other words, but a record", { text: "Hire lawyers" }, 15, "00:20"],
    ["other words", { text: "Hire lawyers", rec: null }, 15, null],
    ["another number", { text: "60 branches" }, 15, null],
  ];
  for (const [name, change, newFrom, marks] of cases) {
    const grounded = ground({ ...opportunity, ...change }, { lines, newFrom, records });
    assert.equal(grounded?.evidence.map(({ mark }) => mark).join(" ") ?? null, marks, name);
  }
  const supported = (text: string) =>
    numbersSupported({ text, evidence: ["So 50 branches"] }, [], ["in 450"]);
  assert.deepEqual(["450", "460", "in 2027", "12"].map(supported), [true, false, true, true]);
});

test("the class of a candidate follows from what was said and recorded", () => {
  const cases: [string, Partial<Opportunity>, string, string][] = [
    ["So we open 50 branches in spring", {}, "numeric", "numeric numbers-differ m1.d0"],
    ["We open them in autumn", {}, "historical", "historical conflicts-cited-record m1.d0"],
    ["We open them in autumn", { rec: null }, "other", "historical no-record "],
    ["We said 40 but it's 50 branches", {}, "other", "change intentional-cue "],
    ["We open 50 branches", { type: "change" }, "other", "change model-change "],
    [
      "Khalid will sign the lease contract",
      { type: "task-gap", rec: null, text: "Sign the lease" },
      "commitment",
      "commitment owner-conflicts-record m1.t0",
    ],
    [
      "Someone has to buy the chairs",
      { type: "task-gap", rec: null, text: "Buy chairs" },
      "commitment",
      "commitment ownerless ",
    ],
    [
      "I'll buy the chairs",
      { type: "task-gap", rec: null, text: "Buy chairs", owner: "none" },
      "other",
      "commitment owner-named ",
    ],
    [
      "Someone has to paint the first 15 branches in spring",
      { type: "task-gap", rec: null, text: "Paint 15 branches" },
      "commitment",
      "commitment ownerless ",
    ],
    [
      "We agreed, the lease is next",
      { type: "open-issue", rec: "m1.t0", text: "The lease isn't signed" },
      "dependency",
      "dependency open-prerequisite m1.t0",
    ],
    [
      "We agreed on the logo",
      { type: "open-issue", rec: null, text: "The logo" },
      "other",
      "dependency no-open-prerequisite ",
    ],
    [
      "When do the branches open?",
      { type: "question", rec: null, text: "When do branches open" },
      "missing",
      "missing memory-answers m1.d0",
    ],
    [
      "Who likes tea?",
      { type: "question", rec: null, text: "Tea" },
      "other",
      "other question-without-record ",
    ],
    ["Tea is better", { kind: "idea", type: "idea", rec: null, text: "Tea" }, "other", "other type-idea "],
  ];
  for (const [said, change, type, expected] of cases) {
    const made = classify({ ...opportunity, ...change, evidence: [said] }, records, { topicBar: 0.2 });
    assert.deepEqual([typeOf(made), `${made.status} ${made.why} ${made.cite}`], [type, expected], said);
  }
});

test("a conflict is held against the record that the model names", () => {
  const three = recordsOf([
    anEarlierMeeting({ decisions: ["The shop opens on 12 April", "The shop costs 900 riyals"] }),
    anEarlierMeeting({ ref: "m2", decisions: ["The shop opens on 25 March", "The shop costs 700 riyals"] }),
  ]);
  const cases: [string, string | null, string][] = [
    ["The shop opens on the 20th of April", "m1.d0", "historical m1.d0"],
    ["The shop costs 800 riyals", "m1.d1", "numeric m1.d1"],
  ];
  for (const [said, rec, expected] of cases) {
    const made = classify({ ...opportunity, text: said, rec, evidence: [said] }, three, { topicBar: 0.2 });
    assert.equal(`${typeOf(made)} ${made.cite}`, expected, said);
  }
});

test("the room settles a candidate by correcting, answering or taking it", () => {
  const g = (status: CandidateClass["status"]): CandidateClass => ({
    status,
    verified: true,
    why: "",
    cite: ["m1.d0"],
  });
  const cases: [string, CandidateClass["status"], string[], boolean][] = [
    ["the recorded number again", "numeric", ["No, 40 branches"], true],
    ["another number", "numeric", ["Yes, 50 branches"], false],
    ["changed knowingly", "numeric", ["The branches: the new plan is 50 branches in May"], true],
    ["a contract that contradicts it", "numeric", ["The 50 branches are already signed"], false],
    ["about something else", "numeric", ["40 chairs"], false],
    ["somebody takes it", "commitment", ["I'll open the branches"], true],
    ["it is settled", "other", ["The branches open, that's sorted"], true],
    ["the record's words come back", "missing", ["They open then", "the branches", "in spring, 40"], true],
    ["too long ago", "missing", ["They open then", "the branches", "Yes", "in spring", "40"], false],
  ];
  for (const [name, status, texts, settled] of cases) {
    const later = liveLines(texts.map((text, t) => ({ t, text })));
    const item = { text: "50 branches", evidence: ["So 50 branches"], g: g(status) };
    const params = { guardLines: 3, guardShare: 0.6 };
    assert.equal(selfRepair(item, [records[0]!], later, params), settled, name);
  }
});
