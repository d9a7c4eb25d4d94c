/*
 * Checks what an event may carry when it is uploaded and when it is exported, by sending the same
 * event through both filters. The upload is the stricter: in these cases, whatever it lets through
 * is exported too, but not the reverse.
 */
import assert from "node:assert/strict";
import { homedir } from "node:os";
import { test } from "node:test";
import { exportable, uploadable } from "./allowed-events.ts";

/**
 * The two filters take different shapes: the upload has its fields in an object of their own, the
 * export has them beside the event's name.
 */
const leaving = (ev: string, fields: Record<string, unknown> = {}, meetingId?: string) => ({
  uploaded: uploadable({ at: "now", ev, level: "info", fields, meetingId }),
  exported: exportable({ ts: "now", lvl: "info", ev, ...fields }),
});

test("only named areas leave the computer", () => {
  // The area must match as a whole word and in its case: "meetings.read" and "Meeting.started" go
  // nowhere. A capital after the dot stops only the upload.
  const cases: [ev: string, uploaded: boolean, exported: boolean][] = [
    ["meeting", true, true],
    ["meeting.started", true, true],
    ["reminder.shown", true, true],
    ["ui.screen", true, true],
    ["meeting.Started", false, true],
    ["engine-restart", false, true],
    ["meetings.read", false, false],
    ["reminders.planned", false, false],
    ["Meeting.started", false, false],
    ["ui.other", false, false],
    ["ui-lang", false, false],
    ["tonefix.run", false, false],
  ];
  for (const [ev, uploaded, exported] of cases) {
    const found = leaving(ev);
    assert.deepEqual([found.uploaded !== null, found.exported !== null], [uploaded, exported], ev);
  }
});

test("a person's words leave in no field; codes, counts and flags do", () => {
  // `id`, `reason`, `kind` and `engine` are exported but not uploaded. `Title`, `message`, the NaN
  // and the nested object go in neither.
  const fields = {
    id: "2026-11-03-0900",
    Title: "Salaries",
    message: "Call Layla",
    reason: "two words",
    kind: "x".repeat(49),
    via: "tray",
    elapsed: 12.34567,
    ms: Number.NaN,
    auto: false,
    detect: { app: "zoom" },
    trailingText: true,
    engine: `${homedir()}/model of layla@example.com`,
  };
  // The id is given in capitals and expected in small letters. The upload also rounds 12.34567 to
  // 12.346, while the export keeps it whole and shortens the home folder to "~".
  const { uploaded, exported } = leaving("meeting.started", fields, "0A1B2C3D-0000-4000-8000-00000000000F");
  assert.deepEqual(uploaded, {
    at: "now",
    ev: "meeting.started",
    level: "info",
    fields: { via: "tray", elapsed: 12.346, auto: false, trailingText: true },
    meetingId: "0a1b2c3d-0000-4000-8000-00000000000f",
  });
  assert.deepEqual(exported, {
    ts: "now",
    lvl: "info",
    ev: "meeting.started",
    id: "2026-11-03-0900",
    reason: "two words",
    kind: "x".repeat(49),
    via: "tray",
    elapsed: 12.34567,
    auto: false,
    trailingText: true,
    engine: "~/model of [email]",
  });
  // An id that isn't accepted leaves no key behind, not even one that holds undefined.
  assert.equal("meetingId" in leaving("meeting.started", {}, "0".repeat(32)).uploaded!, false);
});
