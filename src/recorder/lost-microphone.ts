import { attempt } from "../base/attempt.ts";
import type { Clock, Timer } from "../base/clock.ts";
import type { LogFields, LogLevel } from "../base/log.ts";
import { singleFlight } from "../base/single-flight.ts";
import type { MeetingRecord } from "../record/index.ts";
import type { Language } from "../words/language.ts";
import { copyFor, timeOf } from "../words/safeguards.ts";
import type { LossReason } from "./page-answers.ts";
import type { PageFunctions } from "./page-functions.ts";
import { type CurrentMeeting, recordingNow } from "./recording-now.ts";
import { pauseBeforeTry } from "./retry-pauses.ts";

const POLL_MS = 1000;
/** A loss this short is not worth a fright. */
const RED_AFTER_MS = 1000;

type AudioRouteDeps = {
  meetings: CurrentMeeting;
  page: Pick<
    PageFunctions,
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
  /** The loss lasts: the person was told, and sees it in red. */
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

  const save = (meeting: MeetingRecord) => attempt(() => meetings.save(meeting));
  const isRecording = (meeting: MeetingRecord) => recordingNow(meetings) === meeting && !meeting.paused;

  const poll = singleFlight(async () => {
    const meeting = recordingNow(meetings);
    if (loss && loss.meeting !== meeting) letGo(loss);
    if (!meeting) return;
    if (meeting.paused) return holdRetry();
    void page.keepSystemSound();
    if (loss) {
      if (loss.retry === undefined) await reopen();
      return;
    }
    const reason = await page.checkMicrophone();
    if (reason && isRecording(meeting)) begin(meeting, reason);
  });

  function begin(meeting: MeetingRecord, reason: LossReason): void {
    const at = Math.round(meeting.elapsed);
    loss = { meeting, reason, since: clock.awake(), at, tries: 0, red: false };
    meeting.audioStopped = { reason, since: clock.now(), at, red: false };
    save(meeting);
    tell(loss, "meeting.audio_interrupted", { bg: deps.isInBackground() ? 1 : 0 }, "warn");
    schedule(loss);
  }

  function schedule(of: Loss): void {
    of.retry = clock.setTimeout(() => {
      of.retry = undefined;
      void reopen();
    }, pauseBeforeTry(of.tries));
  }

  /** The next look after the pause tries at once. */
  function holdRetry(): void {
    clock.clearTimeout(loss?.retry);
    if (loss) loss.retry = undefined;
  }

  /** One attempt; true when the microphone is back. */
  const reopen = singleFlight(async (): Promise<boolean> => {
    const of = loss;
    if (!of || !isRecording(of.meeting)) return false;
    const answer = await page.reopenMicrophone();
    if (loss !== of || !isRecording(of.meeting)) return false;
    if (answer === "open") back(of);
    else if (answer !== "paused") failed(of, answer);
    return answer === "open";
  });

  function back(of: Loss): void {
    loss = undefined;
    clock.clearTimeout(of.retry);
    delete of.meeting.audioStopped;
    save(of.meeting);
    tell(of, "meeting.audio_resumed", { durS: secondsOf(of) }, "info");
    if (of.red) {
      void page.clearStopped();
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
      void page.showStopped(words.stoppedTitle);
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
    void page.clearStopped();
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
      holdRetry();
      return (await reopen()) === true;
    },
    /** Where the recording stopped, while that is shown. */
    view(meeting: MeetingRecord | null | undefined): { at: number; time: string } | undefined {
      const stopped = meeting?.status === "recording" && !meeting.paused ? meeting.audioStopped : undefined;
      return stopped?.red ? { at: stopped.at, time: timeOf(stopped.at) } : undefined;
    },
  };
}
