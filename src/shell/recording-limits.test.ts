import assert from "node:assert/strict";
import { test } from "node:test";
import type { MeetingRecord } from "../record/index.ts";
import { aMeeting, aPiece } from "../record/testing/a-meeting.ts";
import { copy } from "../words/desktop.ts";
import { createRecordingLimits } from "./recording-limits.ts";

test("a guest's time and ten quiet minutes end a recording once; unheard pieces and the person's word keep it", () => {
  const quiet = { elapsed: 650, words: 2 };
  type Person = { guest?: boolean; isLate?: boolean; kept?: boolean };
  const cases: [what: string, Partial<MeetingRecord>, Person, string[]][] = [
    ["a guest in time", { elapsed: 230, words: 50 }, { guest: true }, []],
    [
      "a guest's last minute",
      { elapsed: 290, words: 50 },
      { guest: true },
      ["1 minute left in your free meeting"],
    ],
    [
      "a guest",
      { elapsed: 300, words: 50 },
      { guest: true },
      ["end: guest_limit", "That's your free 5 minutes. Sign in to keep going and record longer meetings."],
    ],
    ["a guest who came meanwhile", { elapsed: 700, words: 50 }, { guest: true, isLate: true }, []],
    ["an account", { elapsed: 3000, words: 50 }, {}, []],
    ["quiet", quiet, {}, ["end: silent", "Recording stopped"]],
    ["quiet, kept", quiet, { kept: true }, []],
    ["unheard", { ...quiet, segments: [aPiece({ status: "pending" })] }, {}, ["report: 1 unheard"]],
  ];
  for (const [what, fields, { guest = false, isLate = false, kept = false }, expected] of cases) {
    const events: string[] = [];
    const log = () => {};
    const limits = createRecordingLimits({
      isGuest: () => guest && (!isLate || meeting.elapsed > (fields.elapsed ?? 0)),
      wasKept: () => kept,
      stopMeeting: (reason) => events.push(`end: ${reason}`),
      tell: (text) => events.push(text),
      lang: () => "en",
      meetingNote: (title) => events.push(title),
      words: () => copy("en"),
      log: { log, warn: log, error: log, recent: () => [], FILE: "" },
      report: (_event, fields) => events.push(`report: ${fields?.count} unheard`),
    });
    const meeting = aMeeting({ status: "recording", ...fields });
    for (let second = 0; second < 3; second++) {
      limits.tick(meeting);
      meeting.elapsed++;
    }
    assert.deepEqual(events, expected, what);
  }
});
