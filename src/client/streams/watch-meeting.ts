/*
 * Follows one meeting's live state and hands on what isn't older than the listener already has.
 * `watchMeeting` reads an event stream and lets `keepStream` call its `poll` after repeated
 * failures; `pollLive` makes the same long poll in a loop of its own. In both, `newerStates` holds
 * the highest revision, which filters what arrives and is the `rev` of the next poll.
 */
import { attempt } from "../../base/attempt.ts";
import { isRecord } from "../../base/is-record.ts";
import { liveStateIn } from "../answers/live-state.ts";
import { meetingIn } from "../answers/meeting.ts";
import type { Api } from "../api/api.ts";
import type { ApiError } from "../api/api-error.ts";
import type { LiveState, Meeting } from "../api/meeting-shapes.ts";
import { path } from "../api/requests.ts";
import { backoff, sleep } from "../waits.ts";
import { isHopeless, keepStream, type StreamDeps, type StreamHandle, untilStopped } from "./kept-stream.ts";

const POLL_WAIT_S = 20;

export type MeetingWatchDeps = StreamDeps & { api: Pick<Api, "stream" | "getLive"> };

export type MeetingWatch = {
  onLive?: (state: LiveState) => void;
  /** The meeting itself changed; it comes without its transcript. */
  onMeeting?: (meeting: Meeting) => void;
  /**
   * Also called when the poll that stands in for the stream finds the meeting gone or the account
   * signed out.
   */
  onGiveUp?: (error: ApiError) => void;
  lastEventId?: string;
  /** Only states from this revision on are news. */
  rev?: number;
};

/** Follows a meeting that another device of the account records. */
export function watchMeeting(deps: MeetingWatchDeps, id: string, watch: MeetingWatch): StreamHandle {
  // Stream and poll share this, so a late state from one can't undo a newer one from the other.
  const news = newerStates(watch);
  return keepStream(deps, {
    path: path`/v1/meetings/${id}/events`,
    lastEventId: watch.lastEventId,
    onGiveUp: watch.onGiveUp,
    onEvent({ event, data }) {
      if (event !== "live" && event !== "meeting") return;
      const content: unknown = JSON.parse(data);
      if (!isRecord(content)) return;
      if (event === "live") news.take(liveStateIn(content));
      else watch.onMeeting?.(meetingIn(content));
    },
    async poll() {
      // A failure goes up to `keepStream`, which gives up if it is hopeless and otherwise waits
      // before it tries the stream again.
      news.take(await deps.api.getLive(id, { waitS: POLL_WAIT_S, rev: news.rev() }));
    },
  });
}

/** The same by long polls alone, where no stream is wanted. */
export function pollLive(
  { api, clock, random }: MeetingWatchDeps,
  id: string,
  { waitS = POLL_WAIT_S, ...watch }: Pick<MeetingWatch, "onLive" | "rev"> & { waitS?: number },
): { stop(): void; done: Promise<void> } {
  const stopped = new AbortController();
  const { signal } = stopped;
  const news = newerStates(watch);
  async function run(): Promise<void> {
    let failures = 0;
    while (!signal.aborted) {
      try {
        news.take(await untilStopped(api.getLive(id, { waitS, rev: news.rev() }), signal));
        failures = 0;
      } catch (error) {
        // A stop arrives here too, as "aborted": that isn't hopeless, so the loop's own condition
        // ends the run after the sleep.
        if (isHopeless(error)) return;
        await sleep(clock, backoff(failures++, random && { random }), signal);
      }
    }
  }
  return { stop: () => stopped.abort(), done: run() };
}

/** A state that a slow road brings late must not undo a newer one. */
function newerStates({ onLive, rev = 0 }: Pick<MeetingWatch, "onLive" | "rev">) {
  let highest = rev;
  return {
    rev: () => highest,
    take(state: LiveState): void {
      // An equal revision passes: after 8, a 7 is dropped but another 8 is handed on.
      if (state.rev < highest) return;
      highest = state.rev;
      attempt(() => onLive?.(state));
    },
  };
}
