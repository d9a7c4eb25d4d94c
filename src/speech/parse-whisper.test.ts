import assert from "node:assert/strict";
import { test } from "node:test";
import { parseWhisper } from "./parse-whisper.ts";

test("segments become lines: tags and noise go, a word cut in two is joined", () => {
  const segments = [
    { text: " [BLANK_AUDIO]", start: 0 },
    { text: " The launch is in Septem", start: 1.9 },
    { text: "ber, as planned.", start: 4 },
    { text: " (Applause) ♪", start: 6 },
    { text: " متى\n نبدأ؟", start: 7.2 },
    { text: "(laughs) Good", start: 9 },
  ];
  const { lines, text } = parseWhisper({ segments });
  assert.deepEqual(lines, [
    { t: 1, text: "The launch is in September, as planned." },
    { t: 7, text: "متى نبدأ؟" },
    { t: 9, text: "(laughs) Good" },
  ]);
  assert.equal(text, "The launch is in September, as planned. متى نبدأ؟ (laughs) Good");
});

test("the language is the likeliest one, else the one named", () => {
  const cases: [object, string, number][] = [
    [{ language_probabilities: { ar: 0.25, fa: 0.7 }, detected_language: "arabic" }, "fa", 0.7],
    [
      { language_probabilities: {}, detected_language: "Arabic", detected_language_probability: 0.4 },
      "ar",
      0.4,
    ],
    [{ language: "english" }, "en", 1],
    [{ language: "tamil" }, "tamil", 1],
  ];
  for (const [answer, lang, p] of cases)
    assert.deepEqual(parseWhisper(answer), { lang, p, text: "", lines: [] });
});

test("an error of the speech server, or no answer of its kind, fails", () => {
  for (const [body, message] of [
    [null, "whisper: bad answer"],
    ["text", "whisper: bad answer"],
    [{ error: "x".repeat(200), segments: [] }, `whisper: ${"x".repeat(120)}`],
  ] as const)
    assert.throws(() => parseWhisper(body), { message });
});
