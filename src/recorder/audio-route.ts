import { attempt } from "../base/attempt.ts";
import type { Clock, Timer } from "../base/clock.ts";
import type { LogFields, LogLevel } from "../base/log.ts";
import { NoAnswer, within } from "../base/within.ts";
import type { MeetingRecord } from "../record/index.ts";
import type { Language } from "../words/language.ts";
import { copyFor, timeOf } from "../words/safeguards.ts";
import type { Reopened } from "./page/microphone-watch.ts";
import type { PageCalls } from "./page-calls.ts";
import { type CurrentMeeting, recordingNow } from "./recording-now.ts";
import { pauseBeforeTry } from "./retry-pauses.ts";

/** Why the microphone counts as lost. */
const REASONS = ["route_change", "config_change", "media_reset", "interruption"] as const;
export type LossReason = (typeof REASONS)[number];
/** Why it could not be opened again. */
const CODES = ["no_input", "denied", "engine", "timeout", "error"] as const;
export type ReopenCode = (typeof CODES)[number];

const POLL_MS = 1000;
/** A loss this short is not worth a fright. */
const RED_AFTER_MS = 1000;
const PAGE_MS = 8000;

export type AudioRouteDeps = {
  meetings: CurrentMeeting;
  page: Pick<
    PageCalls,
    "checkMicrophone" | "reopenMicrophone" | "keepSystemSound" | "showStopped" | "clearStopped"
  >;
  notify(
    kind: "stopped" | "resumed" | "cleared",
    words: { title: string; body: string },
    meeting: MeetingRecord,
  ): void;
  onChange(): void;
  report(event: string, fields: LogFields, level: LogLevel): void;
  lang(): Language;
  /** The app window is not on screen. */
  isInBackground(): boolean;
  clock: Clock;
};

type Loss = {
  meeting: MeetingRecord;
  reason: LossReason;
  /** On the clock's awake time. */
  since: number;
  /** The recorded second. */
  at: number;
  tries: number;
  red: boolean;
  retry?: Timer | undefined;
};

/**
 * Notices within about a second that the recorder page has lost its microphone, and opens the default one again
 * with growing pauses: no loss → lost → red, when the first attempts fail → back, or let go with the meeting.
 * During a pause it waits in whatever state it is. The page looks after the computer's own sound by itself, when asked.
 */
export function createAudioRoute(deps: AudioRouteDeps) {
  const { meetings, page, clock } = deps;
  let poller: Timer | undefined;
  let loss: Loss | undefined;
  let polling = false;
  let trying = false;
  /** The current page has answered before: its silence now means that it hangs. */
  let hasAnswered = false;

  const save = (meeting: MeetingRecord) => attempt(() => meetings.save(meeting));

  async function poll(): Promise<void> {
    if (polling) return;
    polling = true;
    try {
      await look();
    } finally {
      polling = false;
    }
  }

  async function look(): Promise<void> {
    const meeting = recordingNow(meetings);
    if (loss && loss.meeting !== meeting) letGo(loss);
    if (!meeting) {
      hasAnswered = false;
      return;
    }
    if (meeting.paused) return holdRetry();
    void page.keepSystemSound();
    if (loss) {
      if (loss.retry === undefined && !trying) await reopen();
      return;
    }
    const reason = await lostReason();
    if (reason && !loss && recordingNow(meetings) === meeting && !meeting.paused) begin(meeting, reason);
  }

  async function lostReason(): Promise<LossReason | undefined> {
    try {
      const answer = await within(clock, page.checkMicrophone(), PAGE_MS, "the microphone check");
      hasAnswered = Boolean(answer);
      if (!answer?.lost || answer.paused) return undefined;
      return REASONS.find((reason) => reason === answer.reason) ?? "media_reset";
    } catch (error) {
      return error instanceof NoAnswer && hasAnswered ? "media_reset" : undefined;
    }
  }

  function begin(meeting: MeetingRecord, reason: LossReason): void {
    const at = Math.max(0, Math.round(meeting.elapsed || 0));
    loss = { meeting, reason, since: clock.awake(), at, tries: 0, red: false };
    meeting.audioStopped = { reason, since: clock.now(), at, red: false };
    save(meeting);
    const bg = attempt(deps.isInBackground) === false ? 0 : 1;
    tell(loss, "meeting.audio_interrupted", { bg }, "warn");
    schedule(loss);
  }

  function schedule(of: Loss): void {
    clock.clearTimeout(of.retry);
    of.retry = clock.setTimeout(() => {
      of.retry = undefined;
      void reopen();
    }, pauseBeforeTry(of.tries));
  }

  /** The next look after the pause tries at once. */
  function holdRetry(): void {
    if (!loss) return;
    clock.clearTimeout(loss.retry);
    loss.retry = undefined;
  }

  /** One attempt; true when the microphone is back. */
  async function reopen(): Promise<boolean> {
    const of = loss;
    if (!of || trying) return false;
    if (recordingNow(meetings) !== of.meeting) {
      letGo(of);
      return false;
    }
    if (of.meeting.paused) {
      holdRetry();
      return false;
    }
    trying = true;
    const opened = await within(clock, page.reopenMicrophone(), PAGE_MS, "the microphone")
      .then((answer): Reopened => answer ?? { ok: false, code: "error" })
      .catch(
        (error: unknown): Reopened => ({ ok: false, code: error instanceof NoAnswer ? "timeout" : "error" }),
      )
      .finally(() => {
        trying = false;
      });
    if (loss !== of || recordingNow(meetings) !== of.meeting) return false;
    if (opened.ok) back(of);
    else if (opened.code === "paused") holdRetry();
    else failed(of, CODES.find((code) => code === opened.code) ?? "error");
    return opened.ok;
  }

  function back(of: Loss): void {
    loss = undefined;
    clock.clearTimeout(of.retry);
    delete of.meeting.audioStopped;
    save(of.meeting);
    tell(of, "meeting.audio_resumed", { durS: secondsOf(of) }, "info");
    if (of.red) {
      void page.clearStopped().catch(() => {});
      const title = copyFor(deps.lang()).resumed;
      attempt(() => deps.notify("resumed", { title, body: "" }, of.meeting));
    }
    attempt(deps.onChange);
  }

  function failed(of: Loss, code: string): void {
    of.tries++;
    if (!of.red && clock.awake() - of.since >= RED_AFTER_MS) {
      of.red = true;
      if (of.meeting.audioStopped) of.meeting.audioStopped.red = true;
      save(of.meeting);
      tell(of, "meeting.audio_resume_failed", { code, durS: secondsOf(of) }, "error");
      const words = copyFor(deps.lang());
      void page.showStopped(words.stoppedTitle).catch(() => {});
      const body = words.stoppedNotificationBody.replace("{time}", timeOf(of.at));
      attempt(() => deps.notify("stopped", { title: words.stoppedTitle, body }, of.meeting));
      attempt(deps.onChange);
    }
    schedule(of);
  }

  /** The meeting ended, or another one records. */
  function letGo(of: Loss): void {
    loss = undefined;
    clock.clearTimeout(of.retry);
    delete of.meeting.audioStopped;
    if (meetings.cur === of.meeting) save(of.meeting);
    if (!of.red) return;
    void page.clearStopped().catch(() => {});
    attempt(() => deps.notify("cleared", { title: "", body: "" }, of.meeting));
  }

  const secondsOf = (of: Loss) => Math.round((clock.awake() - of.since) / 1000);

  function tell({ meeting, reason }: Loss, event: string, more: LogFields, level: LogLevel): void {
    const serverId = meeting.server?.id;
    const fields = { id: meeting.id, ...(serverId ? { serverId } : {}), reason, ...more };
    attempt(() => deps.report(event, fields, level));
  }

  return {
    start(): void {
      poller ??= clock.setInterval(() => void poll(), POLL_MS);
    },
    stop(): void {
      clock.clearInterval(poller);
      poller = undefined;
      clock.clearTimeout(loss?.retry);
      loss = undefined;
    },
    /** The person asks for the microphone now; the growing pauses go on after it. */
    async retryNow(): Promise<boolean> {
      if (!loss || trying || recordingNow(meetings) !== loss.meeting || loss.meeting.paused) return false;
      holdRetry();
      return reopen();
    },
    /** Where the recording stopped, while that is shown. */
    view(meeting: MeetingRecord | null | undefined): { at: number; time: string } | undefined {
      const stopped = meeting?.status === "recording" && !meeting.paused ? meeting.audioStopped : undefined;
      return stopped?.red ? { at: stopped.at, time: timeOf(stopped.at) } : undefined;
    },
  };
}
