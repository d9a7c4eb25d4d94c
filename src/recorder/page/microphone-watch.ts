import { systemClock } from "../../base/clock.ts";
import type { LossReason, Reopened } from "../page-answers.ts";
import { PATIENCE_MS, pauseBeforeTry } from "../retry-pauses.ts";
import { askSystem } from "./ask-system.ts";
import { type Capture, hear, isLive, release } from "./capture.ts";
import type { DeviceChanges } from "./device-changes.ts";

const MICROPHONE: MediaStreamConstraints = {
  audio: { echoCancellation: true, noiseSuppression: true, autoGainControl: true },
};

const REFUSALS: Record<string, Reopened> = {
  NotAllowedError: "denied",
  SecurityError: "denied",
  NotFoundError: "no_input",
  OverconstrainedError: "no_input",
  NotReadableError: "engine",
  AbortError: "engine",
};

const whyRefused = (error: unknown): Reopened =>
  (error instanceof DOMException && REFUSALS[error.name]) || "error";

/** A call that begins may have the headset changing to its call mode: for some seconds it can't be opened. */
const FIRST_TRIES = 4;

const openDefault = () => navigator.mediaDevices.getUserMedia(MICROPHONE);

/** Opens the microphone for a recording. A second try is worth it only where there is one, and it isn't refused. */
export async function openMicrophone(): Promise<MediaStream> {
  for (let tries = 1; ; tries++) {
    try {
      const opened = openDefault();
      // The last question waits as long as somebody may read the system's own.
      return await (tries < FIRST_TRIES ? askSystem(opened, PATIENCE_MS, release) : opened);
    } catch (refusal) {
      if (whyRefused(refusal) !== "engine" || tries === FIRST_TRIES) throw refusal;
      await new Promise((done) => setTimeout(done, pauseBeforeTry(tries - 1)));
    }
  }
}

/** A track, and what has become of it since it was opened. */
type Watched = {
  track: MediaStreamTrack;
  /** The system has muted it since then. */
  mutedAt?: number | undefined;
  /** Its device is no longer the system's default input. */
  isLeft: boolean;
};

function watch(track: MediaStreamTrack): Watched {
  // A track that is silent from its start was muted by the person, and so would a new one be.
  const watched: Watched = { track, isLeft: false };
  track.addEventListener("mute", () => {
    watched.mutedAt = systemClock.awake();
  });
  track.addEventListener("unmute", () => {
    watched.mutedAt = undefined;
  });
  return watched;
}

/** Whether the system's default input is no longer the device of this track. */
async function isAnotherDevice(track: MediaStreamTrack): Promise<boolean> {
  const inputs = (await navigator.mediaDevices.enumerateDevices()).filter(
    ({ kind }) => kind === "audioinput",
  );
  const group = track.getSettings().groupId;
  const chosen = inputs.find(({ deviceId }) => deviceId === "default");
  const isGone = !inputs.some(({ groupId }) => groupId === group);
  return Boolean(group) && (isGone || (chosen !== undefined && chosen.groupId !== group));
}

/**
 * Tells whether the microphone is lost, and opens it again, each time that `lost-microphone.ts` in the main process asks.
 * Nothing about a device leaves the page.
 */
export function createMicrophoneWatch(capture: Capture, changes: DeviceChanges) {
  const haveDevicesChanged = changes.follow();
  let watched: Watched | undefined;
  /** Since when the audio context has stood still without a pause. */
  let stillSince: number | undefined;

  function whyLost({ track, mutedAt, isLeft }: Watched): LossReason | undefined {
    const since = (moment: number | undefined) => (moment === undefined ? 0 : systemClock.awake() - moment);
    if (track.readyState === "ended") return changes.isRecent() ? "route_change" : "media_reset";
    if (isLeft) return "route_change";
    if (since(mutedAt) >= 3000) return "interruption";
    // A Resume restarts the context, which takes its time.
    return since(stillSince) >= 2000 ? "config_change" : undefined;
  }

  return {
    /** Answers why the microphone is lost, if it is. A pause needs none. */
    async checkMicrophone(): Promise<LossReason | undefined> {
      const track = capture.mic?.getAudioTracks()[0];
      if (!track || !capture.live || capture.paused) {
        stillSince = undefined;
        return undefined;
      }
      if (watched?.track !== track) watched = watch(track);
      if (haveDevicesChanged()) watched.isLeft = await isAnotherDevice(track);
      stillSince = capture.ctx?.state === "running" ? undefined : (stillSince ?? systemClock.awake());
      return whyLost(watched);
    },
    /** Opens the default input into the same mixer: the meeting, the cutter and their clocks go on. */
    async reopenMicrophone(): Promise<Reopened> {
      const { ctx } = capture;
      if (!ctx || !capture.live) return "engine";
      if (capture.paused) return "paused";
      try {
        const stream = await askSystem(openDefault(), PATIENCE_MS, release);
        if (ctx.state !== "running") await askSystem(ctx.resume(), 2000).catch(() => {});
        if (capture.live && !capture.paused && isLive(stream) && ctx.state === "running") {
          hear(capture, "mic", stream);
          return "open";
        }
        release(stream);
        return capture.paused ? "paused" : "engine";
      } catch (error) {
        return whyRefused(error);
      }
    },
  };
}
