import assert from "node:assert/strict";
import { test } from "node:test";
import { blankCard, type FollowupItem, type RankedMeeting, unsortedContext } from "../../record/index.ts";
import { nextAsk, split, strong } from "../closing-card/shown-or-held.ts";
import { features, type LinkedMeeting, rank } from "./meeting-links.ts";
import { namingWords } from "./meeting-words.ts";

const DAY = 86_400_000;
const NOW = 100 * DAY;

const event = (title: string, ...emails: string[]) => ({
  ...unsortedContext(),
  calendarEvent: { title, attendees: emails.map((email) => ({ email })) },
});

test("a meeting's name is known again by the words that mean something, in both languages", () => {
  const cases: [string, string[]][] = [
    ["Q3 budget planning", ["budget", "plann"]],
    ["Budget planning review", ["budget", "plann"]],
    ["Weekly Sync Team", []],
    ["اجتماع الميزانيّة الأسبوعي", ["ميزانيه", "اسبوعي"]],
    ["متابعة ميزانية ٢٠٢٦", ["ميزانيه"]],
  ];
  for (const [name, expected] of cases) assert.deepEqual([...namingWords(name)], expected, name);
});

test("what speaks for an earlier meeting: its names, people, project, topics and age", () => {
  const summary = { title: "Next year's money", tags: ["budget planning", "constructor", "hiring"] };
  const earlier = {
    id: "b",
    title: "Budget planning",
    startedAt: NOW - 9 * DAY,
    context: { ...event("Budget", "Sara@a.example", "omar@a.example", "me@a.example"), project: "p" },
    summary: summary as LinkedMeeting["summary"],
  };
  const current = {
    id: "a",
    title: "Meeting 24 Nov 8:30 PM",
    startedAt: NOW,
    context: { ...event("Budget planning 2026", "sara@a.example ", "me@a.example"), project: "p" },
  };
  const own = new Set(["me@a.example"]);
  const f = features(current, earlier, { own, text: "We planned the budgets, then talked of a hire." });
  assert.deepEqual(f, { title: 1, people: 0.5, newcomers: 0, project: 1, topics: 0.5, recent: 0.8 });
  assert.equal(rank(current, [earlier], { own, text: "planned budgets" })[0]!.score, 82);

  const nameless = { id: "a", title: "Meeting 24 Nov 8:30 PM", startedAt: NOW };
  const sync = { id: "b", title: "Weekly sync", startedAt: NOW - 50 * DAY };
  const nothing = { title: 0, people: 0, newcomers: 0, project: 0, topics: 0, recent: 0 };
  assert.deepEqual(features(nameless, earlier), { ...nothing, recent: 0.8 });
  assert.deepEqual(features({ ...nameless, title: "Weekly Sync Team" }, sync), nothing);
  assert.deepEqual(
    rank(nameless, [{ id: "2026-01-01" }, { id: "2026-02-01" }]).map(({ id }) => id),
    ["2026-02-01", "2026-01-01"],
  );
});

const match = (id: string, score: number, title = 1, people = 1): RankedMeeting => ({
  id,
  score,
  f: { title, people, project: 0, topics: 0, recent: 0 },
});

test("only a match beyond doubt links a meeting without asking", () => {
  const cases: [RankedMeeting[], boolean][] = [
    [[match("a", 55, 0.8, 0.6)], true],
    [[match("a", 60), match("b", 40)], true],
    [[match("a", 60), match("b", 41)], false],
    [[match("a", 60, 0.79)], false],
    [[match("a", 60, 1, 0.59)], false],
    [[match("b", 90), match("a", 60)], false],
    [[], false],
  ];
  for (const [ranked, expected] of cases) assert.equal(strong(ranked, "a"), expected, JSON.stringify(ranked));
  const [first] = rank(
    { id: "now", startedAt: NOW, context: event("Review", "a@a.example", "b@a.example", "huda@a.example") },
    [{ id: "a", startedAt: NOW - 30 * DAY, context: event("Review", "a@a.example", "b@a.example") }],
  );
  assert.ok(
    first!.f.people > 0.6 && !strong([first!], "a"),
    "what was decided about somebody new stays there",
  );
});

const about = (id?: string): FollowupItem => ({
  q: `${id}`,
  ...(id && { ref: { id, title: id, date: "" } }),
});
const answer = (relation: string) => ({
  relation: relation as "related",
  by: "owner" as const,
  at: 1,
  v: 1 as const,
});

test("an item from an earlier meeting is shown, held or dropped as the owner has said", () => {
  const card = { ...blankCard(), ask: ["a", "b", "c", "d", "constructor", undefined].map(about) };
  const memoryLinks = { a: answer("agenda"), b: answer("related"), c: answer("not_related") };
  const { shown, held } = split({ memoryLinks }, card, [match("d", 90)], ["ask"]);
  assert.deepEqual(shown.ask, [
    { ...about("a"), planned: true },
    about("b"),
    { ...about("d"), auto: true },
    about(),
  ]);
  assert.deepEqual(held, [{ kind: "ask", item: about("constructor") }]);
});

test("the owner is asked about earlier meetings rarely, first about those that items wait for, and never twice", () => {
  const held = (...ids: string[]) => ids.map((id) => ({ kind: "ask" as const, item: about(id) }));
  const ranked = ["x", "a", "y", "z"].map((id, i) => match(id, 50 - i));
  const asked = (at: number, done: boolean, ...ids: string[]) => ({
    at,
    choices: ids.map((id) => ({ id, title: "", date: "" })),
    ...(done && { done }),
  });
  const minute = 60_000;
  const cases: [string, ReturnType<typeof asked>[], string[], string | null][] = [
    ["the held ones, then the strongest", [], ["b", "a", "b"], "b a x y"],
    ["four at most", [], ["e", "d", "c", "b", "a"], "e d c b"],
    ["nothing held", [], [], null],
    ["one is open", [asked(NOW - 60 * minute, false, "x")], ["a"], null],
    ["too early", [asked(NOW - 9 * minute, true, "x")], ["a"], null],
    ["the second", [asked(NOW - 10 * minute, true, "x")], ["a"], "a y z"],
    ["asked before", [asked(NOW - 60 * minute, true, "a")], ["a"], null],
    ["a third", [asked(1, true, "x"), asked(2, true, "y")], ["a"], null],
  ];
  for (const [name, asks, ids, expected] of cases) {
    const question = nextAsk({ linkAsk: { asks } }, held(...ids), ranked, new Map(), NOW);
    assert.equal(question?.choices.map(({ id }) => id).join(" ") ?? null, expected, name);
  }
  const info = new Map([["a", { title: "A".repeat(100), date: "2026-10-01" }]]);
  assert.deepEqual(nextAsk({}, held("a"), [], info, NOW), {
    at: NOW,
    choices: [{ id: "a", title: "A".repeat(80), date: "2026-10-01" }],
  });
});
