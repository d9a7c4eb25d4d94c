/*
 * Checks which languages meetings accept, which one is locked or comes first, and how a text is
 * scored as speech in a language. The rules get their environment and home folder as arguments, so
 * nothing is read from the real ones.
 */
import assert from "node:assert/strict";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { createLanguageRules } from "./language-rules.ts";
import { plausibility } from "./plausibility.ts";

test("Arabic and English are accepted unless the owner lists others; a lock is one of the two", () => {
  // A list of blanks and commas counts as no list. The home folder has no dictation settings, so
  // the first accepted language is the primary one.
  const usual = createLanguageRules({ env: { QUORVEL_STT_LANGS: " ," }, home: "/nowhere" });
  assert.deepEqual(
    [usual.liveLangs(), usual.primaryLang(), usual.fixedLang()],
    [["ar", "en"], "ar", undefined],
  );
  // The order matters: "auto" and "fr" each follow a lock, and so show that it is released.
  for (const [wanted, lock] of [
    ["ar", "ar"],
    ["auto", undefined],
    ["en", "en"],
    ["fr", undefined],
  ] as const) {
    usual.setLang(wanted);
    assert.equal(usual.fixedLang(), lock);
  }

  // Turkish is accepted but missing from `COHERE_LANGS`, so `liveLangs` leaves it out. As a lock
  // from the environment it still holds, since only `setLang` is limited to "en" and "ar".
  const env = { QUORVEL_STT_LANGS: "en, tr,ar", QUORVEL_STT_LANG: "tr" };
  const own = createLanguageRules({ env, home: "/nowhere" });
  assert.deepEqual(
    [own.accepted(), own.liveLangs(), own.fixedLang()],
    [["en", "tr", "ar"], ["en", "ar"], "tr"],
  );
});

test("the language that the owner dictates in comes first, when meetings accept it", (t) => {
  const home = tempFolder(t);
  const folder = join(home, "Library/Application Support/open-whispr");
  mkdirSync(folder, { recursive: true });
  const rules = createLanguageRules({ env: {}, home });
  for (const [dictated, primary] of [
    ["en", "en"],
    ["fr", "ar"],
  ] as const) {
    // The same rules object sees the new value, because the settings are read again on each call.
    writeFileSync(join(folder, ".env"), `THEME=dark\nDICTATION_LANGUAGE=${dictated}\n`);
    assert.equal(rules.primaryLang(), primary);
  }
});

// Repetition lowers a score: the sentence of 16 words has 14 different ones, hence the factor 14 /
// 16, and one word said three times gets 1 / 3.
test("a text that reads like speech scores high, a loop or one in foreign letters low", () => {
  const cases: [string, string, number][] = [
    ["the meeting is at ten", "en", 1.1],
    ["hello world", "en", 0.6],
    ["Bonjour tout le monde", "fr", 1],
    ["the report is in the mail and it is on my desk for you to check", "en", 1.3 * (14 / 16)],
    ["شكرا لكم شكرا لكم شكرا لكم", "ar", 0.1],
    ["نعم نعم نعم", "ar", 1 / 3],
    ["ذا ميتنج إز أت تن", "en", 0],
    ["the meeting is at ten", "ar", 0],
    [" No speech detected.", "en", 0],
    ["", "ar", 0],
  ];
  for (const [text, lang, score] of cases)
    assert.ok(Math.abs(plausibility(text, lang) - score) < 1e-9, `${text}: ${plausibility(text, lang)}`);
});
