import { attempt } from "../base/attempt.ts";
import type { Clock, Timer } from "../base/clock.ts";
import type { LogEvent } from "../base/log.ts";
import type { MeetingRecord, PauseReason, PauseState } from "../record/index.ts";
import type { Language } from "../words/language.ts";
import { bannerOf, copyFor } from "../words/safeguards.ts";
import type { PageCalls } from "./page-calls.ts";
import { closePause } from "./pause-gap.ts";
import type { PersonalCall } from "./personal-calls.ts";
import { type CurrentMeeting, recordingNow } from "./recording-now.ts";

const REASONS: readonly string[] = ["call", "interruption", "manual"];
/** A call this long was no interruption of the meeting: it ended it. */
const MAX_CALL_PAUSE_MS = 30 * 60 * 1000;
/** Who joins a meeting while still on the phone says goodbye by then; who stays in both for longer wants the meeting. */
const GOODBYE_MS = 5 * 60 * 1000;
/** Who joins a call so soon after pressing Record means to record it. */
const JOIN_MS = 60 * 1000;
/** Who has paused a meeting for something private is reminded of it by then. */
const REMIND_MS = 5 * 60 * 1000;
/** A workshop's lunch is over by then. */
const FORGOTTEN_MS = 2 * 60 * 60 * 1000;

export type PauserDeps = {
  meetings: CurrentMeeting;
  recorder: Pick<PageCalls, "pause" | "resume">;
  notify(
    kind: "paused" | "resumed" | "forgotten" | "endedLongCall",
    words: { title: string; body: string },
  ): void;
  endMeeting(reason: string): unknown;
  /** After a pause opened (true), and after a resume closed it (false). */
  onChange(meeting: MeetingRecord, isPaused: boolean): void;
  lang(): Language;
  log: LogEvent;
  clock: Clock;
  /** A call that was detected is being recorded, and goes on. */
  isCallOn(): boolean;
};

type ResumedBy = "manual" | "call-ended";

/**
 * The pause of the meeting being recorded: recording → paused → recording …, each closed pause leaving one gap
 * marker among the pieces. The record says "paused" from the first moment, so that recorded time stands still
 * even where the recorder page doesn't answer. Nothing here fails its caller.
 */
export function createPauser(deps: PauserDeps) {
  const { meetings, recorder, log, clock } = deps;
  /** The personal calls going on now; they outlive meetings. */
  const calls = new Map<string, PersonalCall & { since: number }>();
  let missedAt: number | undefined;
  /** What comes of a pause that lasts. */
  let lasting: Timer | undefined;
  let goodbye: Timer | undefined;
  /**
   * When the person said last that the meeting goes on, whoever calls, and when it began: on the awake clock, since
   * somebody may set the other one meanwhile.
   */
  let resumedAt = Number.NEGATIVE_INFINITY;
  let begun = { startedAt: 0, at: Number.NEGATIVE_INFINITY };

  const current = () => recordingNow(meetings);
  const save = (meeting: MeetingRecord) => attempt(() => meetings.save(meeting));

  async function pause(
    reason: string = "manual",
    { app, keep }: { app?: string; keep?: boolean } = {},
  ): Promise<boolean> {
    const why = (REASONS.includes(reason) ? reason : "manual") as PauseReason;
    const meeting = current();
    if (!meeting) return false;
    const named = app ? { app: app.slice(0, 40) } : {};
    if (meeting.paused) {
      if (why === "call" && meeting.paused.reason === "interruption") {
        Object.assign(meeting.paused, { reason: why, ...named });
        save(meeting);
        watchPause(meeting);
      }
      return false;
    }
    const at = Math.max(0, Math.round((meeting.elapsed || 0) * 10) / 10);
    meeting.paused = { reason: why, since: clock.now(), at, keep: keep ?? why === "manual", ...named };
    save(meeting);
    attempt(() => deps.onChange(meeting, true));
    attempt(() => log("meeting.paused", { id: meeting.id, reason: why, ...named }));
    await suspend(meeting);
    watchPause(meeting);
    if (why !== "manual")
      attempt(() => deps.notify("paused", bannerOf(meeting.paused ?? { reason: why }, deps.lang())));
    return true;
  }

  async function suspend(meeting: MeetingRecord): Promise<void> {
    if (!(await recorder.pause()))
      attempt(() => log("meeting.pause_recorder", { id: meeting.id, suspended: false }));
  }

  /** A pause that was pressed before the recorder page captured takes hold of it now. */
  async function captureStarted(): Promise<void> {
    const meeting = current();
    if (meeting && begun.startedAt !== meeting.startedAt && joinedOnThePhone(meeting)) return;
    // The page has already been told to go on, and would not hear of it a second time.
    if (meeting?.paused && !meeting.resuming) await suspend(meeting);
  }

  async function resume(by: ResumedBy = "manual"): Promise<boolean> {
    const meeting = current();
    if (!meeting?.paused || meeting.resuming) return false;
    meeting.resuming = true;
    // The page moves its clock on first: until then its ticks hold the paused time and must not count.
    await recorder.resume();
    delete meeting.resuming;
    if (!meeting.paused || current() !== meeting) return false;
    if (by === "manual") resumedAt = clock.awake();
    close(meeting, by);
    attempt(() => deps.onChange(meeting, false));
    attempt(() => deps.notify("resumed", { title: copyFor(deps.lang()).resumed, body: "" }));
    return true;
  }

  function close(meeting: MeetingRecord, by: ResumedBy | "stop"): void {
    clock.clearTimeout(lasting);
    const gap = closePause(meeting, clock.now());
    if (gap)
      attempt(() => log("meeting.resumed", { id: meeting.id, reason: gap.reason, by, seconds: gap.seconds }));
    save(meeting);
  }

  /** The meeting is stopping. */
  function beforeStop(): boolean {
    const meeting = meetings.cur;
    if (!meeting?.paused) return false;
    close(meeting, "stop");
    return true;
  }

  function keepPaused(): boolean {
    const meeting = current();
    if (!meeting?.paused) return false;
    meeting.paused.keep = true;
    save(meeting);
    return true;
  }

  function begunAt({ startedAt }: MeetingRecord): number {
    if (begun.startedAt !== startedAt) begun = { startedAt, at: clock.awake() - (clock.now() - startedAt) };
    return begun.at;
  }

  /**
   * A call from before the meeting, or from before Resume, is recorded on purpose; one whose application had let go of
   * everything just then is called anew. Where nobody pressed Record, the call may only be coming to its end.
   */
  function pauses(meeting: MeetingRecord, call: PersonalCall & { since: number }): boolean {
    const { since, gaps = [], isByChoice } = call;
    const began = begunAt(meeting);
    const pressedAt = Math.max(began, resumedAt);
    if (isByChoice && !meeting.detect?.auto && since >= began && since - began < JOIN_MS) return false;
    if (since >= pressedAt || gaps.some(({ from, to }) => from < pressedAt && pressedAt <= to)) return true;
    if (!meeting.detect?.auto || pressedAt > began || began - since >= MAX_CALL_PAUSE_MS) return false;
    return clock.awake() - began < GOODBYE_MS || isCalledAnew({ since, gaps }, began);
  }

  /** The recording has just begun; answers whether a call pauses it from its first moment on. */
  function joinedOnThePhone(meeting: MeetingRecord): boolean {
    const began = begunAt(meeting);
    clock.clearTimeout(goodbye);
    goodbye = clock.setTimeout(() => {
      if (current() !== meeting || !meeting.detect?.auto) return;
      if (![...calls.values()].some((each) => isCalledAnew(each, began))) resumedAt = clock.awake();
      goOn();
    }, GOODBYE_MS);
    const call = [...calls.values()].find((each) => pauses(meeting, each));
    if (!call || meeting.paused) return false;
    void pause("call", call);
    return true;
  }

  function callStarted(call: PersonalCall): boolean {
    const key = keyOf(call);
    const begins = { ...call, app: call.app ?? key, since: call.since ?? clock.awake() };
    calls.set(key, begins);
    const meeting = current();
    if (!meeting) return false;
    if (call.since !== undefined && !pauses(meeting, begins)) {
      attempt(() => log("meeting.call_before_start", { id: meeting.id, app: call.app }));
      return false;
    }
    void pause("call", call);
    return true;
  }

  function callEnded(call: PersonalCall): boolean {
    calls.delete(keyOf(call));
    return goOn();
  }

  /** Unless another call still pauses the meeting. */
  function goOn(): boolean {
    const meeting = current();
    if (meeting?.paused?.reason !== "call" || meeting.paused.keep) return false;
    if ([...calls.values()].some((each) => pauses(meeting, each))) return false;
    void resume("call-ended");
    return true;
  }

  function tellPaused(): void {
    const { resumeNeededTitle: title, resumeNeededBody: body } = copyFor(deps.lang());
    attempt(() => deps.notify("forgotten", { title, body }));
  }

  /** What is said in a call while its recording is paused is lost: its person is reminded, less and less often. */
  function remind(meeting: MeetingRecord, ms = REMIND_MS): void {
    lasting = clock.setTimeout(() => {
      if (current() !== meeting || meeting.paused?.reason !== "manual") return;
      if (deps.isCallOn()) tellPaused();
      remind(meeting, 2 * ms);
    }, ms);
  }

  function watchPause(meeting: MeetingRecord): void {
    clock.clearTimeout(lasting);
    if (!meeting.paused) return;
    if (meeting.paused.reason === "manual") {
      remind(meeting);
      return;
    }
    const left = MAX_CALL_PAUSE_MS - (clock.now() - meeting.paused.since);
    lasting = clock.setTimeout(
      () => {
        if (current() !== meeting || !meeting.paused || meeting.paused.reason === "manual") return;
        if (deps.isCallOn()) {
          // Its end decides; whoever comes back to it finds it recorded.
          lasting = clock.setTimeout(() => watchPause(meeting), 60_000);
          return;
        }
        attempt(() => log("meeting.pause_too_long", { id: meeting.id, minutes: MAX_CALL_PAUSE_MS / 60_000 }));
        attempt(() => deps.notify("endedLongCall", { title: copyFor(deps.lang()).endedLongCall, body: "" }));
        attempt(() => deps.endMeeting("call-too-long"));
      },
      Math.max(0, left),
    );
  }

  return {
    pause,
    resume,
    keepPaused,
    beforeStop,
    captureStarted,
    callStarted,
    callEnded,
    /** Nobody will see the end of the call that pauses the meeting: only its person can resume it. */
    callsUnseen(): void {
      const meeting = current();
      if (meeting?.paused?.reason !== "call") return;
      Object.assign(meeting.paused, { reason: "manual", keep: true });
      save(meeting);
      tellPaused();
      watchPause(meeting);
    },
    /** A call that was joined at that time of day isn't recorded, since this meeting still is. */
    callMissed(at: number): void {
      if (current()?.paused?.reason !== "manual" || at === missedAt) return;
      missedAt = at;
      tellPaused();
    },
    /** Somebody had paused the meeting by hand so long before that time of day that they don't come back to it. */
    isForgotten(at: number): boolean {
      const paused = current()?.paused;
      return paused?.reason === "manual" && at - paused.since >= FORGOTTEN_MS;
    },
    state: (): PauseState | undefined => {
      const paused = current()?.paused;
      return paused && { ...paused };
    },
    stop(): void {
      for (const timer of [lasting, goodbye]) clock.clearTimeout(timer);
    },
  };
}

const isCalledAnew = ({ since, gaps = [] }: PersonalCall & { since: number }, after: number) =>
  since >= after || gaps.some(({ to }) => to > after);

const keyOf = ({ id, app }: PersonalCall): string => String(id || app || "call");

/** The tray's entry that pauses or resumes. */
export function menuItem(
  pauser: Pick<ReturnType<typeof createPauser>, "state" | "pause" | "resume">,
  lang: Language,
): { label: string; click: () => void } {
  const words = copyFor(lang);
  const paused = pauser.state();
  // The sign is a letter: it would turn an Arabic line around.
  const start = lang === "ar" ? "\u200f" : "";
  if (!paused) return { label: `${start}Ⅱ ${words.pause}`, click: () => void pauser.pause("manual") };
  const label = `▶ ${paused.reason === "manual" ? words.resume : words.resumeMeeting}`;
  return { label, click: () => void pauser.resume("manual") };
}
