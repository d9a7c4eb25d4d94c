import type { GapMarker, GapPause, MeetingRecord } from "../record/index.ts";

/** Closes an open pause: the record is left with one gap marker in its place. */
export function closePause(meeting: MeetingRecord, now: number): GapPause | undefined {
  const { paused } = meeting;
  if (!paused) return undefined;
  delete meeting.paused;
  const seconds = Math.max(0, Math.round((now - paused.since) / 1000));
  const pause: GapPause = { seconds, reason: paused.reason };
  const marker: GapMarker = {
    i: meeting.segments.length,
    file: null,
    t0: paused.at,
    dur: 0,
    lines: [],
    status: "done",
    at: now,
    pause,
  };
  meeting.segments.push(marker);
  meeting.pauses = (meeting.pauses ?? 0) + 1;
  meeting.pausedSeconds = (meeting.pausedSeconds ?? 0) + seconds;
  return pause;
}
