import assert from "node:assert/strict";
import test from "node:test";
import { dayMonth, hm, ON_TIME, text, weekday } from "./on-time.ts";

test("both languages say the same of every task, with the same values in their places", () => {
  const places = (words: string) => (words.match(/\{\w+\}/g) ?? []).sort();
  for (const [key, { en, ar }] of Object.entries(ON_TIME)) {
    assert.deepEqual(places(ar), places(en), key);
    assert.match(ar, /[\u0621-\u064a]/, key);
    assert.equal(ar.includes("«كافو»"), en.includes("Kavo"), key);
  }
});

test("a missing value leaves its place, and an unknown word is empty", () => {
  assert.equal(text("confirmN", "ar", { n: 3 }), "تأكيد التذكيرات (3)");
  assert.equal(text("confirmN", "en"), "Confirm reminders ({n})");
  assert.equal(text("wasDue", "en", { when: null }), "Was due {when}");
  assert.equal(text("wasDue", "en", { when: 0 }), "Was due 0");
  for (const key of ["nothing", "toString"]) assert.deepEqual([text(key, "ar"), text(key)], ["", ""]);
});

test("times are told by this computer's calendar, and only whole ones", () => {
  const morning = new Date(2026, 11, 22, 9, 5);
  const now = morning.getTime();
  for (const time of [morning.getTime(), morning.toISOString()])
    assert.deepEqual(
      [hm(time), dayMonth(time, "en", now), dayMonth(time, "ar", now), weekday(time), weekday(time, "ar")],
      ["09:05", "22 Dec", "22 ديسمبر", "Tuesday", "الثلاثاء"],
    );
  for (const time of ["2026-12-07", "soon", null, Number.NaN, "2026-99-07T10:00:00Z"])
    assert.deepEqual([hm(time), dayMonth(time, "en", now), weekday(time)], ["", "", ""], String(time));
});
