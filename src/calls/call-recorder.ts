import type { Clock } from "../base/clock.ts";
import { messageOf } from "../base/error-message.ts";
import type { CalendarEvent } from "../record/index.ts";
import type { CallTimings } from "./call-rules.ts";
import type { WriteDetectLog } from "./detect-log.ts";
import {
  type CallEpisode,
  type CallFamily,
  type EndedBy,
  endRecording,
  type FoundCall,
  isInLobby,
  NEAR_END_MS,
  NEVER,
  nameOf,
  shortOf,
} from "./family.ts";
import type { AskHook, CallSource, CountdownFacts, StartAnswer } from "./hooks.ts";

export type DetectedCall = FoundCall & { family: CallFamily; ep: CallEpisode };

/** The recording of a detected call; `pending` until its start has succeeded. */
export type CallRecording = Pick<DetectedCall, "family" | "ep"> & {
  startedAt: number;
  /** The same moment on the awake clock. */
  since: number;
  pending: boolean;
};

export type CallRecorderDeps = {
  T: CallTimings;
  clock: Clock;
  log: WriteDetectLog;
  ask: AskHook;
  calendar: { events(): CalendarEvent[]; inProgress(): CalendarEvent | undefined };
  /** Looks at every family again, now that there is room for a call. */
  evaluateAll(): void;
  /** It failed to start, or somebody else ended it. */
  ended(recording: CallRecording, why: string): void;
};

/** Before a call is joined, End is a No for so long. */
const LOBBY_MS = 60_000;

/** Starts and ends the recording of a detected call, one at most. */
export function createCallRecorder({ T, clock, log, ask, calendar, ...deps }: CallRecorderDeps) {
  let recording: CallRecording | null = null;
  /** When the call was left whose recording had to give way to the next one. */
  let lastLeftAt = NEVER;

  function record(call: DetectedCall & { info: Pick<CountdownFacts, "label"> }): CallRecording {
    const { family, ep, title, listenOnly, info } = call;
    const { rule, id } = family;
    const startedAt = clock.now();
    const mine: CallRecording = {
      family,
      ep,
      startedAt,
      since: clock.awake(),
      pending: true,
    };
    recording = mine;
    log({ ev: "recording", bundle: id, msg: `recording started with countdown: ${info.label}` });
    const windowTitle = title?.title ?? null;
    const source: CallSource = {
      app: nameOf(rule),
      short: shortOf(rule),
      bundle: id,
      family: id,
      surface: rule.surface ?? "native",
      label: info.label,
      windowTitle,
      listenOnly,
    };
    const events = calendar.events();
    const query = { source, windowTitle, calendarEvents: events.slice(0, 20), callStart: startedAt };
    const answer = ask("startMeeting", {
      auto: true,
      source,
      detect: {
        auto: true,
        app: source.app,
        bundle: id,
        signals: {
          input_s: family.input.held ? Math.floor((clock.awake() - family.input.since) / 1000) : 0,
          output: family.output.held,
          title_match: title !== null,
          event_id: calendar.inProgress()?.id ?? null,
        },
        countdown: "running",
        startedAt,
      },
      context: ask("resolveContext", query) ?? null,
      calendarEvents: events.slice(0, 5),
      isWanted: () => recording === mine,
    });
    ask("statusChanged");
    void Promise.resolve(answer).then(
      (started) => settle(mine, started),
      (error: unknown) => failed(mine, messageOf(error, 80)),
    );
    return mine;
  }

  /** A meeting that an earlier run began for this call, and that goes on: it ends with the call. */
  function takeOver(family: CallFamily): boolean {
    const { auto, bundle, startedAt } = ask("detectOfMeeting") ?? { auto: false };
    if (recording || !family.ep || !auto || bundle !== family.id || typeof startedAt !== "number")
      return false;
    family.ep.prompted = true;
    recording = { family, ep: family.ep, startedAt, since: clock.awake(), pending: false };
    log({ ev: "recording", bundle: family.id, msg: "the continued meeting ends with its call" });
    ask("statusChanged");
    return true;
  }

  function settle(mine: CallRecording, answer: StartAnswer | undefined): void {
    if (answer === true || answer?.ok) mine.pending = false;
    else if (answer?.reason === "sign in required") failed(mine, answer.reason, true);
    else failed(mine, `${answer?.reason || "unknown"}; no retry for 2 min`);
  }

  function failed(mine: CallRecording, why: string, needsAccount = false): void {
    // Declined or over before it had begun: nothing has failed.
    if (recording !== mine) return;
    log({ ev: "recording", decision: "failed", msg: `recording failed to start: ${why}` });
    const { ep } = mine;
    if (needsAccount) ep.needsAccount = true;
    else {
      // Another program may have held the microphone: there is one more try.
      ep.prompted = ep.hasFailed === true;
      ep.hasFailed = true;
      ep.restsUntil = clock.awake() + T.failedRetryMs;
    }
    forget();
    deps.ended(mine, "recording failed to start");
  }

  function forget(): void {
    const old = recording;
    if (!old) return;
    recording = null;
    ask("statusChanged");
  }

  /** Ends the recording of the call. A new call that takes its place goes on by itself. */
  function stop(reason: string): void {
    checkManual();
    if (!recording) return;
    const { family, ep } = recording;
    const bundle = family.id;
    // Where the microphone alone is held, it is by the next call's preview.
    const leftAt = family.freeAt ?? ep.hungUpAt ?? (family.output.held ? NEVER : clock.awake());
    if (reason === "new-call") lastLeftAt = leftAt;
    forget();
    log({ ev: "recording", decision: "stopped", bundle, endedBy: reason, msg: `auto-stop: ${reason}` });
    ask("stopMeeting", reason);
    if (reason !== "new-call") deps.evaluateAll();
  }

  /** Somebody else ended the recording. */
  function endedElsewhere(by?: EndedBy): void {
    const old = recording;
    if (!old) return;
    const { ep, family } = old;
    const now = clock.awake();
    endRecording(ep, now, by);
    const isWaiting = isInLobby(family);
    // The last call was left just before: that one was to end. Whoever says so again means this one.
    const isForLast = now - lastLeftAt < (isWaiting ? LOBBY_MS : NEAR_END_MS) && !ep.awaitsSpeaker;
    // At once it is as good as a No; later it only says that nobody has come yet.
    const isTooEarly = isWaiting && now - old.since >= LOBBY_MS;
    // The meeting that ends is still there for a moment.
    const restsUntil = now + T.flapMs;
    if (isForLast || isTooEarly) Object.assign(ep, { prompted: false, awaitsSpeaker: true, restsUntil });
    forget();
    deps.ended(old, "recording ended");
  }

  /** Another meeting may record by now, which is nobody's to end here. */
  function checkManual(): void {
    if (!recording || recording.pending || ask("meetingActive", recording)) return;
    log({ ev: "recording", msg: "recording ended outside call detection" });
    endedElsewhere();
  }

  return {
    record,
    takeOver,
    stop,
    endedElsewhere,
    checkManual,
    /** The person declined the call: nothing of its recording stays. */
    discard(declined: CallRecording): void {
      if (recording !== declined) return;
      forget();
      log({
        ev: "recording",
        decision: "cancelled",
        bundle: declined.family.id,
        msg: "recording cancelled during countdown and discarded",
      });
      ask("discardMeeting", declined);
    },
    /** Whose call is being recorded. */
    recorded: () => recording?.family,
    /** On the awake clock. */
    recordedSince: () => recording?.since ?? Number.NaN,
    isConfirmed: () => recording?.pending === false,
  };
}
