import { attempt } from "../base/attempt.ts";
import type { Clock } from "../base/clock.ts";
import { messageOf } from "../base/error-message.ts";
import type { AppLog } from "../base/log.ts";
import type { MeetingRecord } from "../record/index.ts";
import type { DesktopWords } from "../words/desktop.ts";
import { createClosingPiece } from "./closing-piece.ts";
import type { RecorderMessages, RecorderWindow } from "./recorder-window.ts";

export type StartAnswer = { ok: true; id: string } | { ok: false; reason: string };
/** Measured when End was pressed, five seconds before the stop itself. */
export type EndPress = { tooShort?: boolean };

export type MeetingControlDeps = {
  store: ControlStore;
  recorder: RecorderWindow;
  starter: {
    start(request: StartRequest): Promise<StartAnswer>;
    abort(meeting: MeetingRecord | null, failure: { kind: string; msg: string }): unknown;
    viaFor(request: StartRequest): string;
    disarm(): void;
  };
  server: {
    mayRecord(): boolean;
    notePress(press: { via: string; guest: boolean; auto: boolean }): void;
    isGuest(): boolean;
    recordingReady(id: string): void;
  };
  wholeRecording: {
    start(meeting: MeetingRecord): void;
    stop(meeting: MeetingRecord): Promise<{ ok: boolean }>;
    cancel(meeting: MeetingRecord): void;
    settled(): Promise<unknown>;
  };
  pauser: {
    beforeStop(): boolean;
    pause(reason: string, info?: { app?: string }): Promise<boolean>;
    captureStarted(): Promise<void>;
  };
  diagnostics: {
    startRefused(via: string, reason: string): void;
    stopRequested(meeting: MeetingRecord, reason: string): void;
    discarded(meeting: MeetingRecord, reason: string): void;
    endWindowAudio(meeting: MeetingRecord, seconds: number, outcome: "resumed" | "dropped"): void;
  };
  /** Call detection marks what was recorded after the call; absent without it. */
  beforeStop?(meeting: MeetingRecord, reason: string): { marked?: number } | undefined;
  reopen(meeting: MeetingRecord): number;
  scripts: { drop: string; continueAt(elapsedSeconds: number, nextIndex: number): string };
  tooShort(meeting: MeetingRecord): boolean;
  words(): DesktopWords & {
    tooShort: string;
    resumed: string;
    stopped: string;
    stoppedAt(seconds: number): string;
  };
  say(sentence: string): string;
  flash(text: string, ms?: number): void;
  meetingNote(title: string, body: string, id?: string): void;
  openMeeting(id: string): void;
  closeMeetingPage(id: string): void;
  rebuildTray(): void;
  log: AppLog;
  clock: Clock;
  captureStartMs: number;
};

/** What meeting control asks of the store. */
export type ControlStore = {
  cur: MeetingRecord | null;
  active(): boolean;
  busy(): boolean;
  save(meeting: MeetingRecord, emit?: boolean): boolean;
  stopping(): void;
  discard(hard?: boolean): void;
  segment(index: number, pcm: Uint8Array | null, start: number, last: boolean, elapsed?: number): void;
  hold(meeting: MeetingRecord): Promise<boolean>;
  unhold(meeting: MeetingRecord): void;
  enqueue(meeting: MeetingRecord, index: number | null, catchUp?: boolean): void;
  engineWaitText(): string;
};

export type StartRequest = { via?: string; auto?: boolean; detect?: { auto?: boolean } } & Record<
  string,
  unknown
>;

/**
 * Starts, stops, discards and continues recordings. The order of the steps at a stop is a contract with the
 * recorder page: scripts reach it in the order in which they are sent.
 */
export function createMeetingControl(deps: MeetingControlDeps) {
  const { store, recorder, log, clock } = deps;
  /** Short automatic recordings: their page opens only if they survive their end. */
  const pendingOpen = new Set<string>();

  const closing = createClosingPiece({
    clock,
    closeWithoutSound: () => {
      log.warn("meeting.closed_without_last_piece", { id: store.cur?.id });
      recorder.close();
      store.segment(-1, null, 0, true, store.cur?.elapsed);
    },
    recordingSettled: () => deps.wholeRecording.settled(),
  });

  async function startMeetingOnce(request: StartRequest): Promise<StartAnswer> {
    const via = deps.starter.viaFor(request);
    const auto = Boolean(request.auto ?? request.detect?.auto);
    attempt(() => deps.server.notePress({ via, guest: deps.server.isGuest(), auto }));
    if (!deps.server.mayRecord()) {
      deps.diagnostics.startRefused(via, "sign_in_required");
      return { ok: false, reason: "sign in required" };
    }
    await closing.settled();
    return deps.starter.start(request);
  }

  function stopMeeting(reason?: string, press?: EndPress): false | "too_short" | true {
    const meeting = store.cur;
    if (!meeting || !store.active() || !recorder.current()) return false;
    const why = reason ?? "unknown";
    attempt(() => {
      if ((deps.beforeStop?.(meeting, why)?.marked ?? 0) > 0) store.save(meeting, false);
    });
    attempt(() => deps.diagnostics.stopRequested(meeting, why));
    attempt(() => deps.starter.disarm());
    deps.pauser.beforeStop();
    if (reason === "manual" && (press?.tooShort ?? deps.tooShort(meeting))) return dropTooShort(meeting);

    if (reason && meeting.detect) {
      meeting.detect.endedBy = reason;
      store.save(meeting, false);
    }
    const opensLater = meeting.detect?.auto === true && meeting.elapsed < 180;
    if (opensLater) pendingOpen.add(meeting.id);
    const words = deps.words();
    const minutes = Math.max(1, Math.round(meeting.elapsed / 60));
    const wait = store.engineWaitText();
    deps.meetingNote(words.endedTitle, words.endedBody(minutes, wait ? deps.say(wait) : ""));
    void deps.wholeRecording
      .stop(meeting)
      .then((written) => {
        if (written.ok) deps.server.recordingReady(meeting.id);
      })
      .catch(() => {});
    store.stopping();
    void recorder.run(deps.scripts.drop).then((seconds) => {
      if (typeof seconds === "number" && seconds > 0)
        attempt(() => deps.diagnostics.endWindowAudio(meeting, seconds, "dropped"));
    });
    closing.expect();
    void recorder.run("finish()");
    if (!opensLater) deps.openMeeting(meeting.id);
    deps.rebuildTray();
    return true;
  }

  function dropTooShort(meeting: MeetingRecord): "too_short" {
    log.log("meeting.too_short", { id: meeting.id, elapsed: meeting.elapsed ?? 0 });
    attempt(() => deps.diagnostics.discarded(meeting, "too_short"));
    throwAway(meeting);
    deps.flash(deps.words().tooShort, 3000);
    deps.rebuildTray();
    return "too_short";
  }

  /** Stops the recorder and deletes all that the current meeting captured. */
  function discardCurrentMeeting(): boolean {
    const meeting = store.cur;
    if (!meeting) return false;
    attempt(() => deps.diagnostics.discarded(meeting, "declined"));
    attempt(() => deps.starter.disarm());
    throwAway(meeting);
    deps.rebuildTray();
    return true;
  }

  function throwAway(meeting: MeetingRecord): void {
    attempt(() => deps.wholeRecording.cancel(meeting));
    store.discard(true);
    recorder.close();
    pendingOpen.delete(meeting.id);
    deps.closeMeetingPage(meeting.id);
  }

  /** An interrupted meeting records again, in a new recorder page. */
  async function continueMeeting(meeting: MeetingRecord): Promise<boolean> {
    await closing.settled();
    if (store.busy()) return false;
    const elapsed = deps.reopen(meeting);
    const next = meeting.segments.length;
    void store.hold(meeting);
    for (const piece of meeting.segments)
      if (piece && !piece.pause && piece.status !== "done") store.enqueue(meeting, piece.i, true);
    if (!(await captureAgain(elapsed, next))) {
      meeting.segments.splice(next - 1, 1);
      meeting.status = "interrupted";
      delete meeting.recovery;
      if (store.cur === meeting) store.cur = null;
      store.unhold(meeting);
      store.save(meeting);
      recorder.close();
      deps.rebuildTray();
      return false;
    }
    attempt(() => deps.wholeRecording.start(meeting));
    deps.openMeeting(meeting.id);
    return true;
  }

  /** One limit holds for making the page and for beginning: a page that never loads must not hold up the rest. */
  async function captureAgain(elapsed: number, next: number): Promise<boolean> {
    let late = false;
    const begun = (async () => {
      await recorder.open();
      deps.rebuildTray();
      return (
        !late && (await recorder.run(deps.scripts.continueAt(elapsed, next), deps.captureStartMs)) === true
      );
    })().catch((error: unknown) => {
      log.warn("meeting.continue_failed", { message: messageOf(error, 120) });
      return false;
    });
    return Promise.race([
      begun,
      new Promise<boolean>((resolve) => {
        clock.setTimeout(() => {
          late = true;
          resolve(false);
        }, deps.captureStartMs);
      }),
    ]);
  }

  /** The recorder page's process died: capture is opened again, and the meeting ends with what it has if it can't. */
  async function recorderGone(): Promise<void> {
    const meeting = store.cur;
    if (closing.isExpected()) return closing.lost();
    if (!meeting || !store.active()) return;
    log.warn("meeting.recorder_gone", { id: meeting.id, elapsed: meeting.elapsed });
    const pause = meeting.paused;
    const elapsed = deps.reopen(meeting);
    // A pause goes on: the page applies it as soon as it captures.
    if (pause) void deps.pauser.pause(pause.reason, pause.app ? { app: pause.app } : {});
    const next = meeting.segments.length;
    const capturing = await captureAgain(elapsed, next);
    if (store.cur !== meeting || !store.active()) return;
    const words = deps.words();
    if (capturing) {
      attempt(() => deps.wholeRecording.start(meeting));
      deps.flash(words.resumed);
      return;
    }
    deps.meetingNote(words.stopped, words.stoppedAt(meeting.elapsed), meeting.id);
    deps.pauser.beforeStop();
    store.stopping();
    recorder.close();
    store.segment(-1, null, 0, true, meeting.elapsed);
    deps.rebuildTray();
  }

  const messages: RecorderMessages = {
    segment(index, pcm, start, last, elapsed) {
      store.segment(index, pcm, start, last, elapsed);
      if (!last) return;
      const mine = recorder.current();
      closing.arrived();
      void closing.settled().then(() => {
        clock.setTimeout(() => {
          if (!mine || recorder.current() !== mine) return;
          recorder.close();
          deps.rebuildTray();
        }, 400);
      });
    },
    // A pause pressed before the page captured takes hold now.
    capture: () => void deps.pauser.captureStarted(),
    tick: () => {},
    failed(text) {
      const auto = store.cur?.detect?.auto === true;
      log.warn("meeting.capture_failed", { reason: text.slice(0, 120), auto });
      const blocked = /^microphone blocked/i.test(text);
      deps.starter.abort(store.cur, {
        kind: blocked ? "mic_blocked" : "capture_failed",
        msg: text.replace(/^microphone blocked:?\s*/i, ""),
      });
    },
    stopClick: () => {},
    gone: () => void recorderGone(),
  };

  return {
    startMeetingOnce,
    stopMeeting,
    discardCurrentMeeting,
    continueMeeting,
    messages,
    pendingOpen,
  };
}

export type MeetingControl = ReturnType<typeof createMeetingControl>;
