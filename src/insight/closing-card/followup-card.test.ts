import assert from "node:assert/strict";
import { test } from "node:test";
import { blankCard, count, type EarlierMeeting, type FollowupCard } from "../../record/index.ts";
import { applyJudge, joined, marksOf, parseFollowup } from "./followup-card.ts";
import { liveOnly, numeric } from "./live-filter.ts";

const earlier: EarlierMeeting[] = [
  {
    ref: "m1",
    id: "a",
    title: "Plan",
    date: "2026-10-01",
    summary: "",
    decisions: [],
    open: [],
  },
  {
    ref: "m2",
    id: "b",
    title: "Budget",
    date: "2026-09-01",
    summary: "",
    decisions: [],
    open: [],
  },
];
const marks = marksOf("[05:30] We start at [07:00] sharp\n[12:04] Yes\n no [13:00] mark");
const parse = (proposal: unknown, options = {}) =>
  parseFollowup(`Sure: ${JSON.stringify(proposal)} .`, options)!;

test("only marks at the start of a line are moments of the transcript", () => {
  assert.deepEqual([...marks], [330, 724]);
});

test("a candidate must point at a real moment or at an earlier meeting that was sent", () => {
  const card = parse(
    {
      ask: [
        { q: "Who owns m2?", why: "Nobody took the 50 m2 of m2", at: " 5:30 ", ref: "m2" },
        { q: "who owns M2", at: "5:30" },
        { q: "Copied with its brackets", at: "[12:04]", ref: " [m1] " },
        { q: "Made up?", at: "07:00" },
        { q: "Unknown code", ref: "m7" },
        { q: { question: "wrong type" }, at: "05:30" },
        null,
      ],
      better: "not a list",
      check: [
        { claim: "It ships in May", note: "", at: "12:04" },
        { claim: "It ships in June", note: "June was dropped", basis: "record", at: "12:04" },
      ],
      link: [
        { item: "Touches the plan", at: "12:04" },
        { item: "Rests on the plan", ref: "m1" },
      ],
      loose: ["Who owns m2?"],
    },
    { marks, earlier },
  );
  assert.deepEqual(card, {
    ...blankCard(),
    ask: [
      {
        id: "a1",
        q: "Who owns 2026-09-01?",
        why: "Nobody took the 50 m2 of 2026-09-01",
        at: "5:30",
        ref: { id: "b", title: "Budget", date: "2026-09-01" },
      },
      {
        id: "a2",
        q: "Copied with its brackets",
        why: "",
        at: "12:04",
        ref: { id: "a", title: "Plan", date: "2026-10-01" },
      },
      { id: "a3", q: "wrong type", why: "", at: "05:30" },
    ],
    check: [{ id: "c1", claim: "It ships in June", note: "June was dropped", basis: "record", at: "12:04" }],
    link: [
      {
        id: "k1",
        item: "Rests on the plan",
        at: "",
        ref: { id: "a", title: "Plan", date: "2026-10-01" },
      },
    ],
  });
});

test("a text without marks needs no moment, but a time after the end is dropped", () => {
  const card = parse(
    { loose: [{ item: "One", at: "1:30" }, { item: "Two", at: "1:31" }, "Three"] },
    { elapsed: 60 },
  );
  assert.deepEqual(
    card.loose.map((item) => item.at),
    ["1:30", "", ""],
  );
});

test("one proposal gives at most 12 candidates, and a bad answer none", () => {
  const many = Array.from({ length: 20 }, (_, i) => `Question ${i}`);
  const card = parse({ ask: many, loose: many });
  assert.deepEqual([card.ask.length, card.loose.length, count(card)], [12, 0, 12]);
  for (const answer of ["no", "{broken}", "[1]", null]) assert.equal(parseFollowup(answer), null);
});

test("a statement that contradicts two earlier decisions is checked against both", () => {
  const claim = "We open on the 29th";
  const twice = ["Decided: the 15th", "Moved to the 22nd", "decided, the 15th"].map((note) => ({
    claim,
    note,
  }));
  assert.deepEqual(
    parse({ check: twice }).check.map(({ note }) => note),
    ["Decided: the 15th", "Moved to the 22nd"],
  );
  const [plan, budget] = earlier;
  const checked = (note: string, { id, title, date }: EarlierMeeting): FollowupCard => ({
    ...blankCard(),
    check: [{ claim: "We open on the 29th", note, basis: "record", at: "05:30", ref: { id, title, date } }],
  });
  const first = checked("Decided: the 15th", plan!);
  const notes = (second: FollowupCard) => joined(first, second).check.map(({ id, note }) => [id, note]);
  assert.deepEqual(notes(checked("Moved to the 22nd", budget!)), [
    ["c1", "Decided: the 15th"],
    ["c2", "Moved to the 22nd"],
  ]);
  assert.deepEqual(notes(checked("Decided: the 15th.", budget!)), [["c1", "Decided: the 15th"]]);
});

test("only items with a high score come onto the card, and one that stands on it stays with a little less", () => {
  const candidates = parse({ ask: ["New", "Shown", "Sunk", "Unscored", "Text", "High"] });
  const prev: FollowupCard = {
    ...blankCard(),
    ask: [{ q: "shown!", score: 0.65 }],
    held: [{ kind: "ask", item: { q: "Sunk", score: 0.4, held: true } }],
  };
  const answer = JSON.stringify({ scores: { a1: 0.55, a2: 0.55, a3: 0.45, a5: "80%", a6: 1.7 } });
  const live = applyJudge(candidates, answer, { bar: 0.6, prev })!;
  assert.deepEqual(
    live.card.ask.map((item) => [item.q, item.score, item.held, item.id]),
    [
      ["High", 1, undefined, undefined],
      ["Text", 0.8, undefined, undefined],
      ["Shown", 0.55, true, undefined],
    ],
  );
  assert.deepEqual([live.cut, live.scores.ask], [3, [0.55, 0.55, 0.45, 0.8, 1]]);

  const elsewhere = { ...prev, ask: [{ ...prev.ask[0], ref: { id: "b", title: "", date: "" } }] };
  assert.equal(applyJudge(candidates, answer, { bar: 0.6, prev: elsewhere })!.card.ask.length, 2);
  assert.equal(applyJudge(candidates, answer)!.card.ask.length, 2);
  assert.equal(applyJudge(candidates, '{"scores": []}'), null);
});

test("a live card shows only contradictions of the record that rest on no number", () => {
  const ref = { id: "a", title: "Plan", date: "2026-10-01" };
  const check = { claim: "We never agreed", note: "It was agreed", basis: "record", ref } as const;
  const card: FollowupCard = {
    ...blankCard(),
    ask: [{ q: "Who?" }],
    check: [check, { ...check, note: "كان الاتفاق على ثلاثة" }, { ...check, basis: "knowledge" }],
  };
  const live = liveOnly(card, "contradiction");
  assert.deepEqual(live.card, { ...blankCard(), check: [check] });
  assert.deepEqual(live.quiet, { ask: 1, better: 0, check: 2, link: 0, loose: 0 });
  assert.deepEqual(liveOnly(card, "all").card, card);
  const numbers = ["v2", "٣ أيام", "Twenty people", "والخمسة", "بالمئة"];
  assert.deepEqual(
    numbers.map(numeric),
    numbers.map(() => true),
  );
  assert.deepEqual(["والف", "someone", "often"].map(numeric), [false, false, false]);
});
