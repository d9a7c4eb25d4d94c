import assert from "node:assert/strict";
import { test } from "node:test";
import { skeleton } from "./consonants.ts";
import { evidence, missingNumbers } from "./evidence.ts";
import { contentTokens, fold, overlap, sim, stem } from "./text-tools.ts";

test("all spellings of a text fold to one", () => {
  for (const [text, folded] of [
    ["Élan ٣٤ ۵", "elan 34 5"],
    ["الهيئة أُسِّسَت إلى ٱلآن", "الهييه اسست الي الان"],
    ["مـــشروع مستشفى", "مشروع مستشفي"],
  ])
    assert.equal(fold(text), folded);
});

test("content words are stemmed, and alike across small endings", () => {
  assert.deepEqual(contentTokens("[05:30] The plans for the Plans, and 2025 buses"), ["plan", "buses"]);
  assert.deepEqual(contentTokens("والميزانية بالمشروع"), ["ميزانيه", "مشروع"]);
  assert.deepEqual(contentTokens("علي يوقع وعلى خالد"), ["علي", "يوقع", "خالد"]);
  assert.deepEqual(["building", "buses", "bus"].map(stem), ["build", "buses", "bus"]);
  assert.equal(overlap(["contract", "can"], ["subcontract", "cans"]), 1);
  assert.equal(sim("open the riverside branch", "riverside branch opening in May"), 1);
  assert.equal(sim("the and", "the and"), 0);
});

test("a name has the same consonants in both scripts", () => {
  for (const [arabic, latin, bones] of [
    ["شركة", "sharikah", "crk"],
    ["خالد", "Khalid", "xld"],
    ["قطر", "Qatar", "ktr"],
  ] as const)
    assert.deepEqual([skeleton(arabic), skeleton(latin)], [bones, bones]);
});

test("an item's words and numbers must stand near it", () => {
  const near = "We open 40 branches\nKhalid signs";
  const cases: [string, string][] = [
    ["Open 40 branches", "ok"],
    ["Open 50 branches", "drop number"],
    ["Open 60 branches", "flag number"],
    ["Open 5 branches", "flag number"],
    ["Hire a lawyer", "drop words"],
    ["خالد يوقع", "flag words"],
    ["The", "flag words"],
  ];
  for (const [item, said] of cases) {
    const { verdict, why } = evidence(item, near, () => [near, "sixty"]);
    assert.equal(`${verdict} ${why}`.trim(), said, item);
  }
  assert.deepEqual(missingNumbers("2026-05-13: two thousand, 2000 and 15", ""), { hard: [15], soft: [2000] });
});
