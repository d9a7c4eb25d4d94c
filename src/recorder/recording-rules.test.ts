import assert from "node:assert/strict";
import { test } from "node:test";
import { aMeeting, aPiece } from "../record/testing/a-meeting.ts";
import { endPress, guestLimitAction, isTooShortManual } from "./recording-rules.ts";

test("only a recording stopped by hand at once, with nothing in it, is too short", () => {
  const start = 1_000_000;
  const gap = aPiece({ pause: { seconds: 1, reason: "manual" } });
  const cases: [what: string, meeting: Parameters<typeof aMeeting>[0], after: number, tooShort: boolean][] = [
    ["a slip", {}, 4.9, true],
    ["five seconds", {}, 5, false],
    ["ticks ahead of the wall clock", { elapsed: 5.2 }, 4.9, false],
    ["an unknown start", { startedAt: 0, elapsed: 4 }, 900, true],
    ["paused", { paused: { reason: "manual", since: 0, at: 1, keep: true } }, 3, false],
    ["being resumed", { resuming: true }, 3, false],
    ["paused before", { pauses: 1 }, 3, false],
    ["continued after a crash", { segments: [gap] }, 3, false],
    ["with sound", { segments: [null, aPiece({ file: "segments/seg-0000.wav" })] }, 3, false],
    ["with words", { segments: [aPiece({ lines: [{ t: 0, text: "Hello" }] })] }, 3, false],
    ["with an empty piece", { segments: [aPiece()] }, 3, true],
    ["started by call detection", { detect: { auto: true } }, 2, false],
  ];
  for (const [what, fields, after, tooShort] of cases) {
    const meeting = aMeeting({ startedAt: start, ...fields });
    assert.equal(isTooShortManual(meeting, start + after * 1000), tooShort, what);
  }
  assert.equal(isTooShortManual(null, start), false);
  assert.deepEqual(endPress(aMeeting({ startedAt: start }), Number.NaN), { at: 0, tooShort: true });
});

test("a guest is warned at four minutes and stopped at five; an account never", () => {
  const at = (elapsed: number, isGuest = true, maxSeconds?: number) =>
    guestLimitAction(aMeeting({ status: "recording", elapsed }), isGuest, maxSeconds);
  assert.deepEqual(
    [239, 240, 299.9, 300].map((elapsed) => at(elapsed)),
    [undefined, "warn", "warn", "stop"],
  );
  assert.equal(at(10_000, false), undefined);
  assert.equal(at(299, true, -1), "warn");
  assert.equal(guestLimitAction(aMeeting({ status: "transcribing", elapsed: 900 }), true), undefined);
});
