import assert from "node:assert/strict";
import { test } from "node:test";
import { type CapsuleState, capsuleState, type RecoveryRow, trayLine } from "./capsule.ts";
import type { MeetingRecord } from "./meeting-record.ts";
import { aMeeting, aPiece } from "./testing/a-meeting.ts";

const meeting = (fields: Partial<MeetingRecord>) =>
  aMeeting({ id: "m", elapsed: 65, status: "recording", ...fields });
const row = (fields: Partial<RecoveryRow>): RecoveryRow => ({
  id: "old",
  title: "Plan",
  elapsed: 3725,
  phase: "offer",
  resumable: true,
  pending: 0,
  total: 2,
  ...fields,
});
const shown = (state: CapsuleState | null) =>
  state &&
  [
    state.state,
    state.meetingId,
    state.time,
    state.label,
    state.sub,
    state.toggle?.action ?? "",
    state.actions.map((action) => action.action).join(" "),
    state.progress,
  ].join("|");

test("the capsule shows the current meeting, else one being finished, else the newest offer", () => {
  const paused = { reason: "manual", since: 0, at: 3, keep: true } as const;
  const stopped = (red: boolean) => ({ reason: "ended", since: 0, at: 3, red });
  const segments = [
    ...Array.from({ length: 6 }, () => aPiece()),
    null,
    aPiece({ pause: { seconds: 60, reason: "manual" } }),
    ...Array.from({ length: 4 }, () => aPiece({ status: "pending" })),
  ];
  const offer = row({});
  const cases: [MeetingRecord | null, RecoveryRow[], string | null][] = [
    [null, [], null],
    [meeting({ status: "done" }), [], null],
    [meeting({}), [offer], "recording|m|01:05|Recording||record:pause||"],
    [meeting({ paused, audioStopped: stopped(true) }), [], "paused|m|01:05|Paused||record:resume||"],
    [meeting({ audioStopped: stopped(true) }), [], "recording|m|01:05|Recording stopped||record:resume||"],
    [meeting({ audioStopped: stopped(false) }), [], "recording|m|01:05|Recording||record:pause||"],
    [
      meeting({ status: "transcribing", segments }),
      [offer],
      "finishing|m|01:05|Writing the minutes…|Audio pieces to transcribe: 4|||0.6",
    ],
    [meeting({ status: "summarizing" }), [], "finishing|m|01:05|Writing the minutes…||||"],
    [
      null,
      [offer, row({ id: "end", phase: "finishing", elapsed: 5 })],
      "finishing|end|00:05|Writing the minutes…||||1",
    ],
    [
      null,
      [offer, row({ id: "older" })],
      "recovered|old|1:02:05|Unfinished meeting|Recording stopped before the meeting was ended. What was recorded is kept.||active:continue active:end|",
    ],
    [
      null,
      [row({ resumable: false, stoppedAt: 245 })],
      "recovered|old|1:02:05|Unfinished meeting|Recording stopped at 4:05. The minutes cover only what was recorded before then.||active:end|",
    ],
  ];
  for (const [cur, recovered, expected] of cases)
    assert.equal(shown(capsuleState({ cur, recovered, lang: "en" })), expected);
});

test("the same states in Arabic", () => {
  const state = capsuleState({
    cur: meeting({ audioStopped: { reason: "ended", since: 0, at: 3, red: true } }),
    recovered: [],
    lang: "ar",
  });
  assert.deepEqual([state?.label, state?.toggle?.label], ["توقف التسجيل", "استئناف"]);
  assert.equal(trayLine({ elapsed: 65 }, "ar"), "جارٍ التسجيل · 01:05");
});
