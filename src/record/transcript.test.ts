import assert from "node:assert/strict";
import { test } from "node:test";
import type { Segment } from "./piece.ts";
import { dur, langOf, mmss, transcriptText, wordCount } from "./transcript.ts";

const piece = (i: number, ...lines: [number, string][]): Segment => ({
  i,
  file: null,
  t0: 0,
  dur: 3,
  status: "done",
  at: 0,
  lines: lines.map(([t, text]) => ({ t, text })),
});

test("a transcript passes over missing pieces, and each time mark counts as a word", () => {
  const segments = [piece(0, [0.4, "Good morning"]), null, piece(2), undefined, piece(4, [3907, "نعم"])];
  assert.equal(transcriptText({ segments }), "[00:00] Good morning\n[65:07] نعم");
  assert.equal(wordCount({ segments }), 5);
  assert.equal(wordCount({ segments: [] }), 0);
});

test("the language follows the share of Arabic letters", () => {
  const cases: [string, string][] = [
    ["", "en"],
    ["12:30 …", "en"],
    ["We launch in March", "en"],
    ["نطلق المشروع في مارس", "ar"],
    ["نطلق المشروع with the new team", "mixed"],
  ];
  for (const [text, lang] of cases) assert.equal(langOf(text), lang, text);
});

test("a time reads like 65:07, and a length of time like 1 h 5 min", () => {
  assert.deepEqual([0, 59.9, 3907].map(mmss), ["00:00", "00:59", "65:07"]);
  assert.deepEqual([42, 59.6, 247, 3900].map(dur), ["42 s", "1 min 0 s", "4 min 7 s", "1 h 5 min"]);
});
