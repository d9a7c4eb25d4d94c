import assert from "node:assert/strict";
import { readFileSync } from "node:fs";
import test from "node:test";
import { exportDoc, fileName, markdown } from "./minutes-export.ts";
import { longMinutes } from "./testing/long-minutes.ts";

const written = (view: unknown, lang: "en" | "ar" = "en") => markdown(exportDoc(view), { lang });

test("long minutes give this file, to the byte, in both languages", () => {
  for (const lang of ["en", "ar"] as const) {
    const minutes = longMinutes(lang);
    // Whoever exports has replaced the names that were only guessed.
    const guess = minutes.attendees[2]!;
    const shared = JSON.parse(
      JSON.stringify(minutes).replaceAll(`"${guess}"`, lang === "ar" ? '"المتحدث ج"' : '"Speaker C"'),
    );
    const expected = readFileSync(new URL(`testing/long-minutes.${lang}.md`, import.meta.url), "utf8");
    assert.equal(written(shared, lang), expected);
  }
});

test("any view of a meeting gives a document, an empty one its heading alone", () => {
  for (const view of [
    {},
    null,
    [],
    "text",
    { title: 7, topics: "x", actionItems: [null, { task: " " }], startedAt: "2026-11-25" },
  ])
    assert.equal(written(view), "# Untitled meeting\n", JSON.stringify(view));
  assert.equal(written({}, "ar"), "# اجتماع بلا عنوان\n");
});

test("what people and models wrote can't become a link, an embed or markup", () => {
  const text = "see [[[Plan]]] ![x](y) [pay here](http://x.example) <b>";
  const file = written({
    title: text,
    decisions: [text],
    summary: `${text}\n\n\n\n  ${text}`,
    topics: [{ title: text }],
  });
  assert.equal(file.match(/\[\[|\]\]|!\[|\]\(|</g), null);
  assert.match(file, /see \[ \[ \[Plan\] \] \] ! \[x\] \(y\) \[pay here\] \(http.+ ‹b>\n\nsee \[ \[ \[Plan/);
});

test("a value in the other script stands apart from the line around it", () => {
  const view = {
    title: "t",
    topic: "t",
    orgName: "نجد",
    actionItems: [{ task: "Call", owner: "سارة", priority: "Urgent" }],
  };
  assert.equal(
    written(view),
    "# t\n\n- Org: \u2068نجد\u2069\n\n## Action Items\n\n- [ ] Call — \u2068سارة\u2069\n",
  );
  const arabic = written({ ...view, orgName: "Unsorted" }, "ar");
  assert.match(arabic, /- الجهة: بدون جهة\n/);
  assert.match(arabic, /- \[ \] \u2068Call\u2069 — سارة\n/);
});

test("the file's name holds what every file system takes", () => {
  const doc = exportDoc({ title: "Plan: a/b", startedAt: new Date(2026, 10, 3, 10).toISOString() });
  assert.equal(fileName(doc, "pdf"), "Plan a b – 2026-11-03.pdf");
  // After a flight the day stays that of the place where it was recorded.
  const abroad = exportDoc({ startedAt: "2026-11-03T22:30:00.000Z", timezone: "Asia/Riyadh" });
  assert.deepEqual([abroad.date, abroad.time], ["2026-11-04", "01:30"]);
  assert.equal(fileName(exportDoc({}), "md"), "Untitled meeting.md");
  assert.equal(fileName({ title: "..." }, "../x"), "Minutes.x");
  assert.equal(fileName({}), "Minutes.md");
  assert.equal([...fileName({ title: "😀".repeat(200) })].length, 123);
});
