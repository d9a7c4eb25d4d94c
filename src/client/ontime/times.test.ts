/*
 * Pins how reminders move, how tasks are grouped by day and what the bell shows, with a fixed
 * `now` handed to the functions in place of the running clock. Moments are built from local clock
 * times and turned back into them for comparing, so the expected texts aren't tied to one time
 * zone. Only the last test sets a zone, because it needs a day on which the clocks change.
 */
import assert from "node:assert/strict";
import test from "node:test";
import { commitmentIn } from "../answers/commitment.ts";
import { remindersIn } from "../answers/reminders.ts";
import type { Commitment } from "../api/commitment-shapes.ts";
import { groupUpcoming } from "./groups.ts";
import { bellOf, dueMs, laterSnooze, quickTimes, snoozeDefault } from "./times.ts";

/** A clock time of November 2026, which begins on a Sunday. */
const at = (day: number, time: string) => {
  const [hour, minute] = time.split(":").map(Number);
  return new Date(2026, 10, day, hour, minute).getTime();
};
const text = (day: number, time: string) => new Date(at(day, time)).toISOString();
/**
 * A test names only the fields it cares about. The spread comes last, so that a test's own `id`
 * replaces the "i".
 */
const item = (fields: object): Commitment => commitmentIn({ id: "i", ...fields })!;
const shown = (ms: number | null) => {
  if (ms === null) return null;
  const date = new Date(ms);
  return `${date.getDate()} ${String(date.getHours()).padStart(2, "0")}:${String(date.getMinutes()).padStart(2, "0")}`;
};

test("a snooze moves to the next useful hour", () => {
  const standard = {};
  // The 3rd is a Tuesday, the 6th a Friday, and work runs from Sunday to Thursday: Friday's snooze
  // therefore skips to Sunday the 8th. The evening step to 19:00 doesn't ask for a workday, so
  // Saturday the 7th gets it too. With work from 10:00, 09:30 is past nine but before work, which
  // leaves an hour from now.
  for (const [day, time, rules, expected] of [
    [3, "10:00", standard, "3 11:00"],
    [3, "14:30", standard, "3 15:30"],
    [3, "14:30", { workEnd: "14:00" }, "4 09:00"],
    [3, "15:00", standard, "3 19:00"],
    [3, "19:00", standard, "4 09:00"],
    [3, "07:00", standard, "3 09:00"],
    [3, "09:30", { workStart: "10:00" }, "3 10:30"],
    [6, "10:00", standard, "8 09:00"],
    [7, "16:00", standard, "7 19:00"],
  ] as const)
    assert.equal(shown(snoozeDefault(at(day, time), remindersIn(rules))), expected, `${day} ${time}`);
});

test("a snooze never reminds earlier than planned, nor within the hour", () => {
  // At 20:00 the usual rule gives 09:00 on the 4th, exactly the planned time, so an hour is added
  // to the plan. At 18:50 it gives 19:00, only ten minutes away, so the hour counts from now.
  for (const [now, planned, expected] of [
    ["10:00", at(3, "09:30"), undefined],
    ["10:00", at(3, "10:45"), undefined],
    ["10:00", at(4, "13:00"), "4 14:00"],
    ["20:00", at(4, "09:00"), "4 10:00"],
    ["18:50", at(3, "18:45"), "3 19:50"],
  ] as const) {
    const task = item({ status: "scheduled", remindAt: new Date(planned).toISOString() });
    const later = laterSnooze(task, at(3, now));
    assert.equal(later && shown(later), expected, `${now}, planned ${shown(planned)}`);
  }
});

test("the quick times follow the working week", () => {
  const everyDay = { workDays: [0, 1, 2, 3, 4, 5, 6] };
  // The last time is 09:00 on the last workday before a free day. On Thursday the 5th at 10:00
  // that has passed, so it moves a week on to the 12th. Where every day is a workday there is no
  // such day, and the next workday stands in.
  for (const [day, time, rules, expected] of [
    [3, "10:00", {}, ["3 16:15", "4 09:00", "5 09:00"]],
    [5, "10:00", {}, ["5 16:15", "6 09:00", "12 09:00"]],
    [5, "17:00", {}, [null, "6 09:00", "12 09:00"]],
    [3, "10:00", everyDay, ["3 16:15", "4 09:00", "4 09:00"]],
  ] as const) {
    const times = quickTimes(at(day, time), remindersIn(rules));
    // Compares by position, so the order of the keys in what `quickTimes` returns matters here.
    assert.deepEqual(Object.values(times).map(shown), expected, `${day} ${time}`);
  }
});

test("Home shows the person's open tasks by day, and what was done today", () => {
  const open = (id: string, fields: object) => item({ id, status: "scheduled", ...fields });
  const items = [
    open("passed-today", { remindAt: text(3, "08:00") }),
    open("yesterday", { remindAt: text(2, "23:59") }),
    open("whole-day", { window: { day: "2026-11-04" } }),
    open("friday", { remindAt: text(6, "09:00") }),
    open("next-week", { remindAt: text(10, "00:00") }),
    open("some-day", {}),
    open("theirs", { ownerKind: "other" }),
    item({ id: "done", status: "done", doneAt: text(3, "07:00"), remindAt: text(1, "07:00") }),
    item({ id: "done-before", status: "done", doneAt: text(2, "07:00") }),
    open("first", { remindAt: text(3, "07:00") }),
  ];
  // A time that passed earlier today stays under today; only earlier days are overdue. Midnight of
  // the 10th, seven days on, is already later.
  const groups = groupUpcoming(items, at(3, "10:00"));
  assert.deepEqual(
    groups.map(({ key, items }) => [key, ...items.map(({ id }) => id)]),
    [
      ["overdue", "yesterday"],
      ["today", "first", "passed-today", "done"],
      ["tomorrow", "whole-day"],
      ["week", "friday"],
      ["later", "next-week"],
      ["nodate", "some-day"],
    ],
  );
  // A window with a day but no time counts as noon.
  assert.equal(shown(dueMs(items[2]!)), "4 12:00");
});

test("the bell says whether an item reminds", () => {
  const remindAt = text(3, "08:00");
  for (const [fields, bell] of [
    [{ status: "scheduled", remindAt }, "on"],
    [{ status: "scheduled", remindAt, reminderOff: true }, "stopped"],
    [{ status: "scheduled" }, "none"],
    [{ status: "snoozed", remindAt }, "on"],
    [{ status: "proposed", remindAt }, "off"],
    [{ status: "proposed", tier: "list_only" }, "none"],
    [{ status: "done", remindAt, reminderOff: true }, "none"],
  ] as const)
    assert.equal(bellOf(item(fields)), bell, JSON.stringify(fields));
});

test("a day of 25 hours is one day", (t) => {
  const zone = process.env.TZ;
  t.after(() => {
    // Assigning undefined to an environment variable would store the text "undefined", so a zone
    // that wasn't set is deleted instead.
    if (zone === undefined) delete process.env.TZ;
    else process.env.TZ = zone;
  });
  // Must come before the dates below are built, since they are read in this zone.
  process.env.TZ = "Europe/Berlin";
  const evening = new Date(2026, 9, 24, 20).getTime();
  assert.equal(shown(quickTimes(evening).tomorrowMorning), "25 09:00");
  assert.equal(shown(snoozeDefault(evening)), "25 09:00");
  // The 25th lasts 25 hours here, so 23:30 is 24.5 hours after its midnight. Counting days as 24
  // hours would put this item past tomorrow.
  const nextDay = item({ status: "scheduled", remindAt: new Date(2026, 9, 25, 23, 30).toISOString() });
  assert.equal(groupUpcoming([nextDay], evening)[0]?.key, "tomorrow");
});
