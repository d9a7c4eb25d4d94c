import type { Clock, Timer } from "../base/clock.ts";
import { audioPieces, type MeetingRecord } from "../record/index.ts";
import { type CurrentMeeting, recordingNow } from "./recording-now.ts";
import { GO_ON_MS } from "./recording-rules.ts";

/** The two clocks of a computer that is awake never differ by so much from one second to the next. */
const SLEPT_MS = 10_000;

type LongSleepDeps = {
  meetings: Pick<CurrentMeeting, "cur">;
  clock: Clock;
  endMeeting(): void;
};

/**
 * The lid was closed in place of End: the microphone would record the next morning into yesterday's meeting. Computers
 * also wake for moments by themselves, so sleeps count together until somebody is heard again.
 */
export function createLongSleep({ meetings, clock, endMeeting }: LongSleepDeps) {
  const ahead = () => clock.now() - clock.awake();
  let before = ahead();
  /** All sleeps since somebody was heard last, and the recorded second at which the latest one came. */
  let slept: { meeting: MeetingRecord; ms: number; atSecond: number } | undefined;

  function sleptIn(meeting: MeetingRecord): number {
    if (slept?.meeting !== meeting) return 0;
    const { ms, atSecond } = slept;
    return audioPieces(meeting).some(({ t0 }) => t0 > atSecond) ? 0 : ms;
  }

  function look(): void {
    const ms = ahead() - before;
    before += ms;
    const meeting = recordingNow(meetings);
    if (meeting && ms >= SLEPT_MS) slept = { meeting, ms: ms + sleptIn(meeting), atSecond: meeting.elapsed };
  }
  const timer: Timer = clock.setInterval(look, 1000);

  return {
    /** The system says that the computer has woken: otherwise only somebody has set its clock. */
    woke(): void {
      look();
      const meeting = recordingNow(meetings);
      if (meeting && sleptIn(meeting) > GO_ON_MS) endMeeting();
    },
    stop: () => clock.clearInterval(timer),
  };
}
