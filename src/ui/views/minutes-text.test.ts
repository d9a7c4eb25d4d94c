import assert from "node:assert/strict";
import test from "node:test";
import { firstLine, isQuestion, paperDate, rtlShare } from "./minutes-text.ts";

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
  const now = new Date(2026, 10, 25).getTime();
  assert.deepEqual(
    [" 2026-11-05 ", "2024-12-05", "2026-11-05T09:00:00Z", "next Friday", "2026-13-45", null].map((day) =>
      paperDate(day, "en", now),
    ),
    ["5 Nov", "5 Dec 2024", "5 Nov", "next Friday", "2026-13-45", ""],
  );
  assert.deepEqual([isQuestion("من يوقّع؟ "), isQuestion("really?!")], [true, false]);
  assert.deepEqual(
    [rtlShare(["سارة", "عمر", "Omar"]), rtlShare(["سارة", "Omar"]), rtlShare([])],
    [true, false, false],
  );
});
