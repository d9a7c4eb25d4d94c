import assert from "node:assert/strict";
import { test } from "node:test";
import { cleanName, isKey, labelOf, letter, nameFor, roster } from "./speakers.ts";

const voices = [
  { key: "A", name: "  layla\tHaddad " },
  { key: "B", name: "Omar $& Co", auto: true },
  { key: "nobody", name: "Ghost" },
  { key: "C" },
  { key: "C", name: "Second C" },
  { key: "S27" },
];

test("a roster states confirmed names, marks guesses, and lets none of them out as fact", () => {
  assert.deepEqual(
    roster(voices).map(({ label, share, mark, hue }) => [label, share, mark, hue]),
    [
      ["layla Haddad", "layla Haddad", "L", 0],
      ["Omar $& Co (suggested)", "Speaker B", "B", 1],
      ["Speaker C", "Speaker C", "C", 2],
      ["Speaker 27", "Speaker 27", "27", 3],
    ],
  );
  assert.equal(labelOf(voices, "C", "ar"), "المتحدث ج");
  assert.equal(labelOf(voices, "D"), "");
});

test("a guessed name is recognised wherever the minutes use it", () => {
  assert.equal(nameFor(" omar $& co ", voices, "en"), "Omar $& Co (suggested)");
  assert.equal(nameFor("Omar $& Co", voices, "en", { share: true }), "Speaker B");
  assert.equal(nameFor(" Layla Haddad ", voices, "en"), " Layla Haddad ");
});

test("keys, letters and typed names", () => {
  const keys = ["A", "S27", "S007", "a", "AB", "S1", "S1234", "T12", "A\n", 5].filter(isKey);
  assert.deepEqual(keys, ["A", "S27", "S007"]);
  assert.deepEqual(
    ["S007", "S00", "E"].map((key) => letter(key, "ar")),
    ["7", "S00", "هـ"],
  );
  assert.equal(cleanName(`${"x".repeat(59)}🎉`), "x".repeat(59), "half a sign can be neither saved nor sent");
  assert.equal(cleanName(`\u202eNora\t\t${"x".repeat(70)}`), `Nora ${"x".repeat(55)}`);
});
