import assert from "node:assert/strict";
import { test } from "node:test";
import type { RecapView } from "../state/index.ts";
import { controlsOf, wordsOf } from "../testing/controls.ts";
import { recapSheetHtml } from "./recap-sheet.ts";
import { recordNoticeHtml } from "./record-notice.ts";

const ready: RecapView = {
  meetingId: "m1",
  lang: "ar",
  phase: "ready",
  text: "أهلًا <b>",
  subject: "",
  copied: true,
};
const draw = (change: Partial<RecapView>, lang: "en" | "ar" = "en") =>
  recapSheetHtml({ recap: { ...ready, ...change }, meeting: { id: "m1", title: "" } as never }, { lang });

test("the draft keeps its own language, whatever the window's", () => {
  const html = draw({});
  assert.match(html, /<div class="letter" lang="ar" dir="rtl">أهلًا &lt;b&gt;<\/div>/);
  assert.doesNotMatch(html, /<section[^>]*dir="rtl"/);
  assert.match(wordsOf(html), /^Recap Untitled meeting/);
  const pressed = controlsOf(html).filter(({ attributes }) => attributes["aria-pressed"] === "true");
  assert.deepEqual(
    pressed.map(({ words }) => words),
    ["Arabic"],
  );
  const mail = controlsOf(html).find(({ action }) => action === "recap:mail");
  assert.deepEqual(mail?.payload, { meetingId: "m1", text: "أهلًا <b>", subject: "" });
});

test("without a draft the sheet says why, and offers another try where that may help", () => {
  const cases: [Partial<RecapView>, RegExp, number][] = [
    [{ phase: "drafting" }, /Drafting the recap…/, 0],
    [{ text: "" }, /Drafting the recap…/, 0],
    [{ phase: "failed" }, /Couldn't draft the recap\./, 1],
    [{ phase: "unavailable" }, /isn't available/, 0],
  ];
  for (const [change, words, tries] of cases) {
    const html = draw(change);
    assert.match(wordsOf(html), words);
    assert.doesNotMatch(wordsOf(html), /Copied/);
    assert.equal(controlsOf(html).filter(({ action }) => action === "recap:again").length, tries);
  }
  assert.equal(draw({ meetingId: "another" }), "");
});

test("a first recording starts only once the others have been told", () => {
  const start = (noticeOk: boolean) =>
    controlsOf(recordNoticeHtml({ mode: "first" }, { lang: "en", noticeOk })).find(
      ({ action }) => action === "notice:confirm",
    );
  assert.deepEqual(
    [false, true].map((told) => "disabled" in start(told)!.attributes),
    [true, false],
  );
  const read = controlsOf(recordNoticeHtml({ mode: "read" }, { lang: "ar" }));
  assert.deepEqual(
    read.map(({ words }) => words),
    ["إغلاق"],
  );
});
