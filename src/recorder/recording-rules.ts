import { type MeetingRecord, piecesOf } from "../record/index.ts";

/** When a recording ends, or never was one. The same on every client of the account. */
export const LIMITS = { shortRecordingSeconds: 5, guestMaxSeconds: 300, guestWarnAtSeconds: 240 };
/** A recording that began by itself and is shorter than this is thrown away at its end, if hardly a word was said. */
export const SHORT_CALL_SECONDS = 180;
/** How long an End can be taken back. */
export const END_UNDO_MS = 5000;

/** What is measured when End is pressed: its own undo time must not make a slip look like a meeting. */
export type EndPress = { at: number; tooShort: boolean };

type Measured = Pick<MeetingRecord, "startedAt" | "elapsed">;

/** The wall clock and the recorder's count, whichever is longer: ticks that lag must not cost a meeting. */
export function secondsOf(meeting: Partial<Measured>, nowMs: number): number {
  const recorded = meeting.elapsed ?? 0;
  const { startedAt = 0 } = meeting;
  if (!(startedAt > 0) || !Number.isFinite(nowMs)) return recorded;
  return Math.max((nowMs - startedAt) / 1000, recorded);
}

/** Stopped by hand at once, with nothing in it: a slip, not a meeting. */
export function isTooShortManual(meeting: MeetingRecord | null | undefined, nowMs: number): boolean {
  if (!meeting || meeting.detect.auto || holdsRecording(meeting)) return false;
  return secondsOf(meeting, nowMs) < LIMITS.shortRecordingSeconds;
}

function holdsRecording(meeting: MeetingRecord): boolean {
  if (meeting.paused || meeting.resuming || (meeting.pauses ?? 0) > 0) return true;
  return piecesOf(meeting).some(({ pause, file, lines }) => pause || file || lines.length > 0);
}

export const endPress = (meeting: MeetingRecord | null | undefined, nowMs: number): EndPress => ({
  at: Number.isFinite(nowMs) ? nowMs : 0,
  tooShort: isTooShortManual(meeting, nowMs),
});

/** A guest's free meeting lasts five recorded minutes. */
export function guestLimitAction(
  meeting: Pick<MeetingRecord, "status" | "elapsed"> | null | undefined,
  isGuest: boolean,
  maxSeconds = LIMITS.guestMaxSeconds,
): "stop" | "warn" | undefined {
  if (!isGuest || meeting?.status !== "recording") return undefined;
  const limit = maxSeconds > 0 ? maxSeconds : LIMITS.guestMaxSeconds;
  const warningSeconds = LIMITS.guestMaxSeconds - LIMITS.guestWarnAtSeconds;
  if (meeting.elapsed >= limit) return "stop";
  return meeting.elapsed >= limit - warningSeconds ? "warn" : undefined;
}
