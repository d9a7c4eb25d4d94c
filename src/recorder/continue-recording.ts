import type { LogEvent } from "../base/log.ts";
import type { MeetingRecord } from "../record/index.ts";
import type { Language } from "../words/language.ts";
import { copyFor, timeOf } from "../words/safeguards.ts";
import type { ClosingPiece } from "./closing-piece.ts";
import type { PageFunctions } from "./page-functions.ts";
import type { Pauser } from "./pause/pauser.ts";

type CaptureFrom = { elapsed: number; nextIndex: number };
type GoOn = (meeting: MeetingRecord, capture: (from: CaptureFrom) => Promise<boolean>) => Promise<boolean>;

export type ContinueDeps = {
  store: { readonly cur: MeetingRecord | null; active(): boolean; busy(): boolean };
  recorder: { open(): Promise<void>; close(): void; page: Pick<PageFunctions, "goOn"> };
  /** Goes on recording a meeting with what `capture` opens; puts it back as it was when that fails. */
  goOn: GoOn;
  /** The same for a running meeting whose recorder is gone; without capture it is still the current one. */
  captureAgain: GoOn;
  wholeRecording: { start(meeting: MeetingRecord): unknown; pageGone(): void };
  pauser: Pick<Pauser, "pause">;
  openMeeting(id: string): void;
  flash(text: string): void;
  meetingNote(title: string, body: string, id?: string): void;
  rebuildTray(): void;
  lang(): Language;
  log: { warn: LogEvent };
};

/**
 * Goes on with a meeting in a new recorder page: with one that was interrupted, and with one whose page has died. What becomes
 * of the meeting's record is in `src/meetings/continue-meeting.ts`.
 */
export function createContinue(
  deps: ContinueDeps,
  closing: Pick<ClosingPiece, "settled" | "isExpected" | "lost">,
  endWithoutSound: () => void,
) {
  const { store, recorder, log } = deps;
  let isOpening = false;

  async function openFor(meeting: MeetingRecord, goOn: GoOn): Promise<boolean> {
    isOpening = true;
    const isCapturing = await goOn(meeting, async (from) => {
      await recorder.open();
      deps.rebuildTray();
      return recorder.page.goOn(from);
    });
    isOpening = false;
    if (!isCapturing) recorder.close();
    else if (store.active()) void deps.wholeRecording.start(meeting);
    deps.rebuildTray();
    return isCapturing;
  }

  return {
    async continueMeeting(meeting: MeetingRecord): Promise<boolean> {
      await closing.settled();
      if (store.busy() || !(await openFor(meeting, deps.goOn))) return false;
      deps.openMeeting(meeting.id);
      return true;
    },
    /** The recorder page's process died. Without another page the meeting ends with what it has. */
    async recorderGone(): Promise<void> {
      const meeting = store.cur;
      if (closing.isExpected()) {
        closing.lost();
        return;
      }
      // A page that dies while it begins fails that attempt; another one would die as well.
      if (!meeting || !store.active() || isOpening || !hasBegun(meeting)) return;
      log.warn("meeting.recorder_gone", { id: meeting.id, elapsed: meeting.elapsed });
      const pause = meeting.paused;
      deps.wholeRecording.pageGone();
      const isGoingOn = openFor(meeting, deps.captureAgain);
      // The person still means the pause: it takes hold as soon as the new page captures.
      if (pause) void deps.pauser.pause(pause.reason, pause);
      const words = copyFor(deps.lang());
      if (await isGoingOn) {
        if (store.active() && !meeting.paused) deps.flash(words.resumed);
        return;
      }
      // A meeting that was ended or thrown away meanwhile stays so.
      if (store.cur !== meeting || !store.active()) return;
      endWithoutSound();
      const body = words.stoppedAfterRelaunch.replace("{time}", timeOf(meeting.elapsed));
      deps.meetingNote(words.stoppedTitle, body, meeting.id);
    },
  };
}

/** Something has been heard: until then the person may still be asked for the microphone. */
export const hasBegun = ({ sys, segments }: MeetingRecord): boolean => sys !== null || segments.length > 0;
