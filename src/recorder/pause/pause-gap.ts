import { addGap, type GapPause, type MeetingRecord } from "../../record/index.ts";

/** Closes an open pause: the record is left with one gap marker in its place. */
export function closePause(meeting: MeetingRecord, now: number): GapPause | undefined {
  const { paused } = meeting;
  if (!paused) return undefined;
  delete meeting.paused;
  const seconds = Math.max(0, Math.round((now - paused.since) / 1000));
  const pause: GapPause = { seconds, reason: paused.reason };
  addGap(meeting, { t0: paused.at, at: now, pause });
  meeting.pauses = (meeting.pauses ?? 0) + 1;
  meeting.pausedSeconds = (meeting.pausedSeconds ?? 0) + seconds;
  return pause;
}
