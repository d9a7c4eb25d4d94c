import assert from "node:assert/strict";
import { test } from "node:test";
import { defaultTitle, isDefaultTitle } from "./default-title.ts";

test("a new meeting is named by its start, in fixed words and Western digits", () => {
  const cases: [Date, string, string][] = [
    [new Date(2026, 10, 24, 20, 30), "Meeting 24 Nov 8:30 PM", "اجتماع 24 نوفمبر 8:30 م"],
    [new Date(2026, 0, 3, 0, 5), "Meeting 3 Jan 12:05 AM", "اجتماع 3 يناير 12:05 ص"],
    [new Date(2026, 7, 1, 12, 0), "Meeting 1 Aug 12:00 PM", "اجتماع 1 أغسطس 12:00 م"],
  ];
  for (const [date, en, ar] of cases) {
    assert.deepEqual([defaultTitle("en", date), defaultTitle("ar", date)], [en, ar]);
    assert.ok(isDefaultTitle(en) && isDefaultTitle(ar), en);
  }
});

test("only a title of the default's shape gives way to the minutes' own", () => {
  const kept = ["Budget", "اجتماع الميزانية", "اجتماع 24 نوفمبر 8:30 م مع المورد", "Our Meeting 24 Nov", ""];
  for (const title of kept) assert.equal(isDefaultTitle(title), false, title);
  assert.equal(isDefaultTitle("Meeting 2026-11-03"), true);
});
