import assert from "node:assert/strict";
import test from "node:test";
import { firstLine, isQuestion, rtlShare } from "./minutes-text.ts";

test("a folded topic shows its first sentence, or its beginning", () => {
  const long = `${"word ".repeat(34)}ends. Then more.`;
  for (const [text, line] of [
    ["We  ship 1.2\nfirst. Then the rest.", "We ship 1.2 first."],
    ["من يوقّع؟ لا أحد.", "من يوقّع؟"],
    ["no end", "no end"],
    [long, `${long.slice(0, 139).trimEnd()}…`],
  ] as const)
    assert.equal(firstLine(text), line);
});

test("questions and directions are told from the words alone", () => {
  assert.deepEqual([isQuestion("من يوقّع؟ "), isQuestion("really?!")], [true, false]);
  assert.deepEqual(
    [rtlShare(["سارة", "عمر", "Omar"]), rtlShare(["سارة", "Omar"]), rtlShare([])],
    [true, false, false],
  );
});
