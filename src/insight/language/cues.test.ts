import assert from "node:assert/strict";
import { test } from "node:test";
import * as words from "./cue-words.ts";
import {
  consequential,
  decisionCues,
  intentional,
  mentions,
  ownedHere,
  ownerless,
  resolvedCue,
} from "./cues.ts";
import { fold } from "./text-tools.ts";

test("every Arabic cue is written as folded text, or it could never match", () => {
  const lists = [...Object.values(words.DECISION), ...Object.values(words).filter(Array.isArray)].flat();
  const letters = lists.join(" ").match(/[\u0600-\u06FF]+/g)!;
  assert.deepEqual(
    letters.filter((word) => fold(word) !== word && word !== "؟"),
    [],
  );
});

test("the stages of a decision are told by its words", () => {
  const said: [string, string][] = [
    ["What if we could wait? I propose May", "exploring proposing"],
    ["WE AGREED on May", "committed"],
    ["So we're agreed?", "approaching"],
    ["Perfect, another delay, agreed", ""],
    ["توكلنا علي الله", "committed"],
    ["توكلنا على الله", ""],
    ["خلاص نوقع بكرة، متفقين؟", "approaching"],
    ["لو نسوي مقارنة", "exploring"],
    ["disagreed", ""],
    ["نرجع للعقد ونلغي", "reopened"],
  ];
  for (const [text, stages] of said) assert.equal(decisionCues(text).join(" "), stages, text);
});

test("a task is taken, or left to nobody", () => {
  const said: [string, string][] = [
    ["I'll send it", "taken"],
    ["we need to sign, I'll do it", "taken"],
    ["Let me just call them", "taken"],
    ["I can’t this week", ""],
    ["I can see it now, I'll be late tomorrow", ""],
    ["Let me just share my screen, and let me know if it works", ""],
    ["Someone has to call the bank", "left"],
    ["لازم نرسل العقد", "left"],
    ["خليها علي", "taken"],
    ["الموضوع علي.", "taken"],
    ["الموضوع علي بن خالد", ""],
    ["الموضوع على الطاولة", ""],
    ["على", ""],
    ["علي", "taken"],
    ["ابشر", "taken"],
    ["Bill will pay", ""],
  ];
  for (const [text, what] of said)
    assert.equal(ownedHere(text) ? "taken" : ownerless(text) ? "left" : "", what, text);
});

test("changes, consequences, settled matters and names", () => {
  assert.deepEqual(
    ["We said May, but June is better", "بدل المكتب", "بدلة", "بدل السكن ثلاثة آلاف"].map(intentional),
    [true, true, false, false],
  );
  assert.deepEqual(["الهيئة تطلبه", "a fine idea", "finest"].map(consequential), [true, true, false]);
  assert.deepEqual(["It's already paid", "استلمنا الرد", "استلمناها"].map(resolvedCue), [true, true, false]);
  const names: [string, string, boolean][] = [
    ["يا خالد وينك", "خالد", true],
    ["والخالد", "خالد", false],
    ["كلّم لعبد الله", "عبد الله", true],
    ["ask Sara Ali now", "sara ali", true],
    ["ask Sara now", "sara ali", false],
    ["العقد على المكتب", "علي", false],
    ["العقد عند علي", "علي", true],
    ["a", "a", false],
  ];
  for (const [text, name, said] of names) assert.equal(mentions(text, name), said, text);
});
