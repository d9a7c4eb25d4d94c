import assert from "node:assert/strict";
import test from "node:test";
import { contentOf, decisionsOf, strList, topicList } from "./minutes-content.ts";

test("lists keep what says something, and decisions come from the first place that has any", () => {
  assert.deepEqual(strList([" a ", "", "  ", 7, null, "b"]), ["a", "b"]);
  assert.deepEqual(strList("a"), []);
  const line = { decisionLine: " one " };
  assert.deepEqual(decisionsOf({ ...line, decisions: ["own"] }, { decisions: ["other"] }), ["own"]);
  assert.deepEqual(decisionsOf({ ...line, decisions: [""] }, { decisions: ["other"] }), ["other"]);
  assert.deepEqual(decisionsOf(line, null), ["one"]);
});

test("a topic needs a title, a start a whole second, and there are at most 20", () => {
  const topic = (title: unknown, startSec?: unknown) => ({ title, startSec });
  const given = [topic("  "), null, topic(" A ", 12.5), topic("B", -1), topic("C", 0)];
  assert.deepEqual(
    topicList([...given, ...Array.from({ length: 25 }, () => topic("D"))]).map((one) => [
      one.title,
      one.startSec,
    ]),
    [["A", undefined], ["B", undefined], ["C", 0], ...Array.from({ length: 17 }, () => ["D", undefined])],
  );
});

test("follow-ups in lists of their own know their kind, and a summary may hold what the meeting lacks", () => {
  const content = contentOf({
    followups: { check: [{ q: "b" }], ask: [{ q: "a", kind: "loose" }], other: [{ q: "c" }] },
    summary: { summary: "s", decisions: ["d"], actionItems: [{ task: "t", owner: 7 }] },
    actionItems: "none",
  });
  assert.deepEqual(
    [content.followups, content.summary, content.decisions, content.tasks],
    [
      [
        { q: "a", kind: "loose" },
        { q: "b", kind: "check" },
      ],
      "s",
      ["d"],
      [{ task: "t" }],
    ],
  );
});
