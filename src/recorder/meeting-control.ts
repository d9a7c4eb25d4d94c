import { attempt } from "../base/attempt.ts";
import type { Clock } from "../base/clock.ts";
import type { AppLog } from "../base/log.ts";
import type { MeetingRecord } from "../record/index.ts";
import type { DesktopWords } from "../words/desktop.ts";
import type { Language } from "../words/language.ts";
import { copyFor, RECORDING_TEXT, timeOf } from "../words/safeguards.ts";
import { createClosingPiece } from "./closing-piece.ts";
import type { StartRequest, StartResult } from "./meeting-starter.ts";
import type { PageFunctions } from "./page-functions.ts";
import type { Pauser } from "./pause/pauser.ts";
import type { EndPress } from "./recording-rules.ts";
import { hintFor } from "./silence/words.ts";

/** What meeting control asks of the store. */
type ControlStore = {
  readonly cur: MeetingRecord | null;
  active(): boolean;
  busy(): boolean;
  save(meeting: MeetingRecord, emit?: boolean): boolean;
  stopping(): void;
  discard(hard?: boolean): void;
  segment(index: number, pcm: Uint8Array | null, start: number, last: boolean, elapsed?: number): void;
  engineWaitText(meeting: MeetingRecord): string;
};

export type MeetingControlDeps = {
  store: ControlStore;
  /** The window of the recorder page. */
  recorder: {
    open(): Promise<void>;
    close(): void;
    current(): object | null;
    page: Pick<PageFunctions, "finish" | "dropEnd" | "goOn">;
  };
  starter: {
    start(request: StartRequest): Promise<StartResult>;
    abort(meeting: MeetingRecord | null, failure: { kind: string; msg: string }): unknown;
    viaFor(request: StartRequest): string;
    disarm(): void;
  };
  /** Goes on recording a meeting with what `capture` opens; puts it back as it was when that fails. */
  goOn(meeting: MeetingRecord, capture: (from: CaptureFrom) => Promise<boolean>): Promise<boolean>;
  /** The same for a running meeting whose recorder is gone; without capture it is still the current one. */
  captureAgain: MeetingControlDeps["goOn"];
  account: {
    /** False for a guest whose free meeting is used; the sign-in then shows by itself. */
    mayRecord(): boolean;
    recordingReady(id: string): void;
  };
  notePress(press: { via: string; auto: boolean }): void;
  wholeRecording: {
    start(meeting: MeetingRecord): unknown;
    stop(meeting: MeetingRecord): Promise<{ ok: boolean }>;
    cancel(meeting: MeetingRecord): void;
    pageGone(): void;
    settled(): Promise<unknown>;
  };
  pauser: Pick<Pauser, "beforeStop" | "pause">;
  diagnostics: {
    startRefused(via: string, reason: string): void;
    stopRequested(meeting: MeetingRecord, reason: string): void;
    discarded(meeting: MeetingRecord, reason: string): void;
    endWindowAudio(meeting: MeetingRecord, seconds: number, outcome: "dropped"): void;
  };
  /** Call detection marks what was recorded after the call; absent without it. */
  beforeStop?(meeting: MeetingRecord, reason: string): { marked?: number } | undefined;
  isTooShort(meeting: MeetingRecord): boolean;
  words(): DesktopWords;
  lang(): Language;
  say(sentence: string): string;
  flash(text: string, ms?: number): void;
  /** The person can see the app window. */
  isWindowSeen(): boolean;
  meetingNote(title: string, body: string, id?: string): void;
  openMeeting(id: string): void;
  /** Opens a meeting that has ended, unless that would take the window from somebody. */
  openEnded(id: string): void;
  closeMeetingPage(id: string): void;
  rebuildTray(): void;
  log: AppLog;
  clock: Clock;
};

type CaptureFrom = { elapsed: number; nextIndex: number };

const CLOSE_MS = 400;

/**
 * Starts, stops, discards and continues recordings. The order of the steps at a stop is a contract with the
 * recorder page: calls reach it in the order in which they are made.
 */
export function createMeetingControl(deps: MeetingControlDeps) {
  const { store, recorder, log, clock, pauser } = deps;
  /** Short automatic recordings: their page opens only if they survive their end. */
  const pendingOpen = new Set<string>();
  /** The application ends, and waits for the last piece of a meeting that is not over. */
  let leaving: (() => void) | undefined;
  /** A new page is about to go on with a meeting. */
  let isReopening = false;

  const closing = createClosingPiece({
    clock,
    closeWithoutSound: () => {
      log.warn("meeting.closed_without_last_piece", { id: store.cur?.id });
      recorder.close();
      endWithoutSound();
    },
    recordingSettled: deps.wholeRecording.settled,
  });

  const endWithoutSound = () => store.segment(-1, null, 0, true, store.cur?.elapsed);

  async function startMeetingOnce(request: StartRequest): Promise<StartResult> {
    const via = deps.starter.viaFor(request);
    const auto = request.auto === true || request.detect?.auto === true;
    attempt(() => deps.notePress({ via, auto }));
    if (!deps.account.mayRecord()) {
      deps.diagnostics.startRefused(via, "sign_in_required");
      return { ok: false, reason: "sign in required" };
    }
    await closing.settled();
    if (request.isWanted?.() === false) return { ok: false, reason: "no longer wanted" };
    return deps.starter.start(request);
  }

  /** Answers false when there is nothing to stop, and "too_short" when the recording was deleted. */
  function stopMeeting(reason?: string, press?: Pick<EndPress, "tooShort">): boolean | "too_short" {
    const meeting = store.cur;
    if (!meeting || !store.active() || !recorder.current()) return false;
    const why = reason ?? "unknown";
    attempt(() => {
      if ((deps.beforeStop?.(meeting, why)?.marked ?? 0) > 0) store.save(meeting, false);
    });
    attempt(() => deps.diagnostics.stopRequested(meeting, why));
    attempt(deps.starter.disarm);
    pauser.beforeStop();
    const isSlip = () => press?.tooShort ?? deps.isTooShort(meeting);
    if (reason === "manual" && (!hasBegun(meeting) || isSlip()))
      return dropTooShort(meeting, press !== undefined && deps.isWindowSeen());

    if (reason && meeting.detect) {
      meeting.detect.endedBy = reason;
      store.save(meeting, false);
    }
    const opensLater = meeting.detect?.auto === true && meeting.elapsed < 180;
    if (opensLater) pendingOpen.add(meeting.id);
    attempt(() => sayEnded(meeting, reason));
    const written = deps.wholeRecording.stop(meeting);
    void written.then(({ ok }) => ok && deps.account.recordingReady(meeting.id)).catch(() => {});
    store.stopping();
    finishPage(meeting);
    if (!opensLater) deps.openEnded(meeting.id);
    deps.rebuildTray();
    return true;
  }

  /** A meeting that silence ended is as long as its last words, and its person may not have seen the question. */
  function sayEnded(meeting: MeetingRecord, reason: string | undefined): void {
    const words = deps.words();
    const wait = store.engineWaitText(meeting);
    const lang = deps.lang();
    const why =
      (reason === "silence" && hintFor(meeting, lang)) ||
      (reason === "4h-limit" && RECORDING_TEXT.fourHours[lang]) ||
      (reason === "slept" && RECORDING_TEXT.slept[lang]) ||
      (reason === "guest_limit" && `${RECORDING_TEXT.limitTitle[lang]}.`);
    const elapsed = Math.min(meeting.elapsed, meeting.silenceEnd?.endSec ?? meeting.elapsed);
    const minutes = Math.max(1, Math.round(elapsed / 60));
    deps.meetingNote(
      words.endedTitle,
      words.endedBody(minutes, [why, wait && deps.say(wait)].filter(Boolean).join(" ")),
      meeting.id,
    );
  }

  /** Nothing waits between these two: what the End window held must be gone before the last piece is cut. */
  function finishPage(meeting: MeetingRecord): void {
    const dropped = recorder.page.dropEnd();
    closing.expect();
    void recorder.page.finish();
    void dropped.then((seconds) => {
      if (seconds) attempt(() => deps.diagnostics.endWindowAudio(meeting, seconds, "dropped"));
    });
  }

  /** The window says by itself what became of its own End. */
  function dropTooShort(meeting: MeetingRecord, isSaid: boolean): "too_short" {
    log.log("meeting.too_short", { id: meeting.id, elapsed: meeting.elapsed ?? 0 });
    throwAway(meeting, "too_short");
    if (!isSaid) deps.flash(RECORDING_TEXT.tooShort[deps.lang()], 3000);
    return "too_short";
  }

  /** Stops the recorder and deletes all that the current meeting captured. */
  function discardCurrentMeeting(): boolean {
    if (!store.cur || !store.active()) return false;
    attempt(deps.starter.disarm);
    throwAway(store.cur, "declined");
    return true;
  }

  function throwAway(meeting: MeetingRecord, why: string): void {
    attempt(() => deps.diagnostics.discarded(meeting, why));
    attempt(() => deps.wholeRecording.cancel(meeting));
    store.discard(true);
    recorder.close();
    closing.arrived();
    pendingOpen.delete(meeting.id);
    deps.closeMeetingPage(meeting.id);
    deps.rebuildTray();
  }

  /** An interrupted meeting records again, in a new recorder page. */
  async function continueMeeting(meeting: MeetingRecord): Promise<boolean> {
    await closing.settled();
    if (store.busy() || !(await reopen(meeting, deps.goOn))) return false;
    deps.openMeeting(meeting.id);
    return true;
  }

  async function reopen(meeting: MeetingRecord, goOn: MeetingControlDeps["goOn"]): Promise<boolean> {
    isReopening = true;
    const isCapturing = await goOn(meeting, async (from) => {
      await recorder.open();
      deps.rebuildTray();
      return recorder.page.goOn(from);
    });
    isReopening = false;
    if (!isCapturing) recorder.close();
    else if (store.active()) void deps.wholeRecording.start(meeting);
    deps.rebuildTray();
    return isCapturing;
  }

  /** The recorder page's process died: capture is opened again, and the meeting ends with what it has if it can't. */
  async function recorderGone(): Promise<void> {
    const meeting = store.cur;
    if (closing.isExpected()) {
      closing.lost();
      return;
    }
    // A page that dies while it begins fails that attempt; another one would die as well.
    if (!meeting || !store.active() || isReopening || !hasBegun(meeting)) return;
    log.warn("meeting.recorder_gone", { id: meeting.id, elapsed: meeting.elapsed });
    const pause = meeting.paused;
    deps.wholeRecording.pageGone();
    const again = reopen(meeting, deps.captureAgain);
    // The person still means the pause: it takes hold as soon as the new page captures.
    if (pause) void pauser.pause(pause.reason, pause);
    const words = copyFor(deps.lang());
    if (await again) {
      if (store.active() && !meeting.paused) deps.flash(words.resumed);
      return;
    }
    // Ended or thrown away meanwhile: that decides.
    if (store.cur !== meeting || !store.active()) return;
    endWithoutSound();
    const at = timeOf(meeting.elapsed);
    deps.meetingNote(words.stoppedTitle, words.stoppedAfterRelaunch.replace("{time}", at), meeting.id);
  }

  return {
    startMeetingOnce,
    stopMeeting,
    discardCurrentMeeting,
    continueMeeting,
    recorderGone,
    pendingOpen,
    /** The last words before the application ends; the next run finishes the meeting, or goes on with it. */
    keepLastWords(): Promise<void> | undefined {
      if (closing.isExpected()) return closing.settled();
      if (!store.cur || !store.active() || !recorder.current()) return undefined;
      if (!hasBegun(store.cur)) {
        throwAway(store.cur, "too_short");
        return undefined;
      }
      const kept = new Promise<void>((done) => {
        leaving = done;
      });
      void recorder.page.finish();
      return kept;
    },
    /** A piece from the recorder page; the last one closes the page once nothing needs it any more. */
    segment(...[index, pcm, start, last, elapsed]: Parameters<ControlStore["segment"]>): void {
      store.segment(index, pcm, start, last && !leaving, elapsed);
      if (!last) return;
      if (leaving) {
        leaving();
        return;
      }
      const mine = recorder.current();
      closing.arrived();
      void closing.settled().then(() =>
        clock.setTimeout(() => {
          if (!mine || recorder.current() !== mine) return;
          recorder.close();
          deps.rebuildTray();
        }, CLOSE_MS),
      );
    },
    captureFailed(text: string): void {
      log.warn("meeting.capture_failed", {
        reason: text.slice(0, 120),
        auto: store.cur?.detect?.auto === true,
      });
      const isBlocked = /^microphone blocked/i.test(text);
      deps.starter.abort(store.cur, {
        kind: isBlocked ? "mic_blocked" : "capture_failed",
        msg: text.replace(/^microphone blocked:?\s*/i, ""),
      });
    },
  };
}

/** Something has been heard: until then the person may still be asked for the microphone. */
const hasBegun = ({ sys, segments }: MeetingRecord): boolean => sys !== null || segments.length > 0;

export type MeetingControl = ReturnType<typeof createMeetingControl>;
