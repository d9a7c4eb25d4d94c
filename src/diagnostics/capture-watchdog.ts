import type { Clock, Timer } from "../base/clock.ts";
import type { MeetingRecord } from "../record/index.ts";

type Watched = Pick<MeetingRecord, "id" | "status" | "paused" | "sys" | "segments">;
type Finding<Kind, Meeting> = { kind: Kind; m: Meeting; afterMs: number };

type CaptureWatchdogDeps<Meeting extends Watched> = {
  meetings: { readonly cur: Meeting | null };
  clock: Clock;
  /** How long a recording may take to show that it captures. */
  ms?: number;
  /** Neither a capture report nor a tick came: nothing is being recorded. */
  onFail: (finding: Finding<"no_capture", Meeting>) => void;
  /** Capture runs but nothing was said yet: a quiet room is no failure. */
  onQuiet: (finding: Finding<"no_audio", Meeting>) => void;
};

/**
 * Looks once, a minute after a start, whether the meeting is really being recorded. Where nothing is captured, the start
 * counts as failed and the person is told.
 */
export function createCaptureWatchdog<Meeting extends Watched>({
  meetings,
  clock,
  ms = 60_000,
  onFail,
  onQuiet,
}: CaptureWatchdogDeps<Meeting>) {
  let armed: { id: string; timer: Timer; ticked: boolean } | null = null;

  function disarm(): void {
    clock.clearTimeout(armed?.timer);
    armed = null;
  }

  function check(id: string, ticked: boolean): void {
    const m = meetings.cur;
    if (!m || m.id !== id || m.status !== "recording" || m.paused) return;
    if (!ticked && m.sys === null) onFail({ kind: "no_capture", m, afterMs: ms });
    else if (!m.segments.some(Boolean)) onQuiet({ kind: "no_audio", m, afterMs: ms });
  }

  return {
    disarm,
    /** Watches this meeting, and no other any more. */
    arm(meeting: { id: string }): void {
      disarm();
      const timer = clock.setTimeout(() => {
        const { id, ticked } = armed!;
        armed = null;
        check(id, ticked);
      }, ms);
      armed = { id: meeting.id, timer, ticked: false };
    },
    /** A sign of life from the meeting's recorder. */
    tick(meeting: { id: string }): void {
      if (armed?.id === meeting.id) armed.ticked = true;
    },
  };
}
