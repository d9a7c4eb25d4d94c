import assert from "node:assert/strict";
import { test } from "node:test";
import type { MeetingRecord } from "../record/index.ts";
import { aMeeting } from "../record/testing/a-meeting.ts";
import { copy } from "../words/desktop.ts";
import { createFinishedNotice } from "./finished-notice.ts";

test("a meeting without minutes is called short only when little was said", () => {
  const cases: [Partial<MeetingRecord>, title: string][] = [
    [{ words: 900, error: "Summary failed: the server could not be reached." }, "Meeting saved"],
    [{ words: 5, error: "Not enough speech for minutes" }, "Meeting saved: short"],
    [{ words: 0, error: "No speech was detected in this recording." }, "Meeting saved: no speech"],
    [{ words: 900, pending: "context" }, "Meeting saved: needs a decision"],
    [{ words: 900 }, "Meeting saved"],
  ];
  const told: string[] = [];
  const tell = createFinishedNotice({
    words: () => copy("en"),
    lang: () => "en",
    say: (sentence) => sentence,
    meetingNote: (title) => told.push(title),
  });
  for (const [fields] of cases) tell(aMeeting({ status: "done", ...fields }));
  assert.deepEqual(
    told,
    cases.map(([, title]) => title),
  );
});
