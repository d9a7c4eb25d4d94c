import assert from "node:assert/strict";
import { test } from "node:test";
import { popNext, scLabel, scWords, shortcutsFor } from "./home-match.ts";
import { highlight, queryWords } from "./search-words.ts";

test("words that name a shortcut offer it, and any others are a search", () => {
  const cases: [phrase: string, keys: string[]][] = [
    ["", ["tasks", "meetings", "all", "record", "rewrite"]],
    ["my t", ["tasks"]],
    ["m", ["tasks", "meetings"]],
    ["mee", ["meetings", "all", "record"]],
    ["show me my 5 meetings", ["meetings"]],
    ["all meetings", ["all"]],
    ["record all meetings", ["record"]],
    ["record the budget", []],
    ["budget review", []],
    ["capacity", []],
    ["toString", []],
  ];
  for (const [phrase, keys] of cases) assert.deepEqual(shortcutsFor(phrase), keys, phrase);
  const arabic = { lang: "ar", os: "win" } as const;
  assert.deepEqual(shortcutsFor("وين مهامي", arabic), ["tasks"]);
  assert.deepEqual(shortcutsFor("أخر الاجتماعات", arabic), ["meetings"]);
  // Under "" stand phrases that hold such a word and are still a search.
  const orders = {
    record: ["تسجيل", "ابدأ التسجيل", "سجل الاجتماع"],
    rewrite: ["تحسين النص", "حسن النص"],
    "": ["التشغيل", "اجتماع التسجيل", "حسن", "التسجيل", "عدل"],
  };
  for (const [key, phrases] of Object.entries(orders))
    for (const phrase of phrases) assert.deepEqual(shortcutsFor(phrase, arabic), key ? [key] : [], phrase);
  assert.deepEqual(shortcutsFor("start recording", { noRecord: true }), []);
  assert.deepEqual(scWords("الاجتماعات"), ["اجتماعات"]);
});

test("a shortcut's label in the field has no sign before it", () => {
  const labels = [
    scLabel("record", {}),
    scLabel("rewrite", { os: "win" }),
    scLabel("rewrite", { lang: "ar" }),
  ];
  assert.deepEqual(labels, ["Record a meeting", "Rewrite copied text", "إعادة صياغة النص"]);
});

test("the arrow keys go round", () => {
  const keys = ["tasks", "meetings", "all"];
  const ways = [
    [null, "ArrowDown"],
    ["all", "ArrowDown"],
    [null, "ArrowUp"],
    ["tasks", "ArrowUp"],
  ].map(([from, key]) => popNext(keys, from, key!));
  assert.deepEqual(ways, ["tasks", "tasks", "all", "all"]);
  assert.equal(popNext([], "tasks", "ArrowDown"), null);
});

test("only the query's own words are marked, in whatever spelling, and nothing found becomes markup", () => {
  assert.deepEqual(queryWords("What was the budget?"), ["budget"]);
  assert.deepEqual(queryWords("الكل a b"), ["الكل"]);
  assert.equal(queryWords("aa bb cc dd ee ff gg hh ii jj kk ll mm").length, 12);
  assert.equal(highlight("الميزانية وميزانيه", "الميزانية"), "<mark>الميزانية</mark> و<mark>ميزانيه</mark>");
  assert.equal(highlight("أحمد", "احمد"), "<mark>أحمد</mark>");
  assert.equal(highlight("<b>The budget</b>", "budget (b"), "&lt;b&gt;The <mark>budget</mark>&lt;/b&gt;");
  assert.equal(highlight("The meeting", "the meeting"), "The meeting");
});
