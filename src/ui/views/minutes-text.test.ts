import assert from "node:assert/strict";
import test from "node:test";
import {
  decisionsOf,
  firstLine,
  isQuestion,
  paperDate,
  rtlShare,
  strList,
  topicList,
} from "./minutes-text.ts";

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

test("a folded topic shows its first sentence, or its beginning", () => {
  const long = `${"word ".repeat(34)}ends. Then more.`;
  for (const [text, line] of [
    ["We  ship 1.2\nfirst. Then the rest.", "We ship 1.2 first."],
    ["من يوقّع؟ لا أحد.", "من يوقّع؟"],
    ["no end", "no end"],
    [long, `${long.slice(0, 139).trimEnd()}…`],
    [null, ""],
  ] as const)
    assert.equal(firstLine(text), line);
});

test("dates, questions and directions are told from the words alone", () => {
  assert.deepEqual(
    [paperDate(" 2026-11-05 "), paperDate("2026-11-25", "ar"), paperDate("next Friday"), paperDate(null)],
    ["5 Nov", "25 نوفمبر", "next Friday", ""],
  );
  assert.deepEqual([isQuestion("من يوقّع؟ "), isQuestion("really?!")], [true, false]);
  assert.deepEqual(
    [rtlShare(["سارة", "عمر", "Omar"]), rtlShare(["سارة", "Omar"]), rtlShare([])],
    [true, false, false],
  );
});
