import assert from "node:assert/strict";
import { test } from "node:test";
import { clip, clipList, discussedOf, startOf, topicsMd, topicsOf } from "./minutes-topics.ts";

test("a text is one line, cut between characters, and empty when it says nothing", () => {
  const cases: [unknown, string][] = [
    ["  The\n budget ", "The budget"],
    [" N/A ", ""],
    ["لا يوجد", ""],
    [{ title: "x" }, ""],
    ["ب".repeat(10), "ب".repeat(10)],
    ["👍".repeat(11), `${"👍".repeat(9)}…`],
    ["eight ch and more", "eight ch…"],
  ];
  for (const [value, text] of cases) assert.equal(clip(value, 10), text);
  assert.deepEqual(clipList(["Sara", "none", "SARA", 4, "Omar", "Lina"], 2, 80), ["Sara", "Omar"]);
});

test("a topic's start is read from a number or a time mark", () => {
  const cases: [unknown, number | null][] = [
    ["[01:02:03]", 3723],
    ["75:03", 4503],
    [4503.9, 4503],
    ["7:5", null],
    ["05:61", null],
    [-1, null],
    [Number.NaN, null],
    [360_000, null],
    [null, null],
  ];
  for (const [value, second] of cases) assert.equal(startOf(value), second, String(value));
});

test("the model's topics: what doesn't fit is left out, and a made-up start too", () => {
  const topics = topicsOf(
    [
      {
        title: "Budget",
        summary: "none",
        points: ["One", "one"],
        speakers: ["a@b.c", "Sara"],
        start: "50:59",
      },
      "Hiring",
      { title: "BUDGET", summary: "again" },
      7,
      ["nested"],
      { title: "Launch", outcome: "In March", startSec: 3061 },
    ],
    { maxSec: 3000 },
  );
  const plain = { summary: "", points: [], speakers: [], outcome: "" };
  assert.deepEqual(topics, [
    { ...plain, title: "Budget", points: ["One"], speakers: ["Sara"], startSec: 3059 },
    { ...plain, title: "Hiring" },
    { ...plain, title: "Launch", outcome: "In March" },
  ]);
  const many = Array.from({ length: 25 }, (_, i) => `Topic ${i}`);
  assert.equal(topicsOf(many).length, 20);
  assert.deepEqual(discussedOf(topics, ["ignored"]), ["Budget", "Hiring", "Launch"]);
  assert.equal(discussedOf([], [...many, ...many.map((t) => `${t}b`)]).length, 40);
});

test("topics as Markdown, with links handed in", () => {
  const [budget, hiring] = topicsOf([
    {
      title: "Budget",
      summary: "Spent.",
      points: ["A", "B"],
      speakers: ["Sara", "Omar"],
      outcome: "Cut",
      start: 65,
    },
    { title: "Hiring", speakers: ["Lina"] },
  ]);
  const lines = topicsMd([budget!, hiring!], {
    who: (name) => `[[${name}]]`,
    after: (i) => (i === 0 ? " ^t1" : ""),
  });
  assert.equal(
    lines.join("\n"),
    `### 1. Budget ^t1

_01:05 · [[Sara]], [[Omar]]_

Spent.

- A
- B

**Outcome:** Cut

### 2. Hiring

_[[Lina]]_
`,
  );
});
