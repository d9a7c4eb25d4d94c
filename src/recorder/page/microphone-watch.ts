import { systemClock } from "../../base/clock.ts";
import type { LossReason, ReopenCode } from "../audio-route.ts";
import { PATIENCE_MS, pauseBeforeTry } from "../retry-pauses.ts";
import { askSystem } from "./ask-system.ts";
import { type Capture, hear, isLive, release } from "./capture.ts";
import { type DeviceChanges, LIST_MS } from "./device-changes.ts";

export type MicrophoneCheck = {
  lost: boolean;
  reason?: LossReason;
  paused: boolean;
};
export type Reopened = { ok: true } | { ok: false; code: ReopenCode | "paused" | "busy" };

const MICROPHONE: MediaStreamConstraints = {
  audio: { echoCancellation: true, noiseSuppression: true, autoGainControl: true },
};

const REFUSALS: Record<string, ReopenCode> = {
  NotAllowedError: "denied",
  SecurityError: "denied",
  NotFoundError: "no_input",
  OverconstrainedError: "no_input",
  NotReadableError: "engine",
  AbortError: "engine",
};

/** A call that begins may have the headset changing to its call mode: for some seconds it can't be opened. */
const FIRST_TRIES = 4;

const openDefault = () => navigator.mediaDevices.getUserMedia(MICROPHONE);

/** The microphone of a recording that begins. Only one that is there, and isn't refused, is worth a second try. */
export async function openMicrophone(): Promise<MediaStream> {
  for (let tries = 1; ; tries++) {
    try {
      const opened = openDefault();
      // The last question waits as long as somebody may read the system's own.
      return await (tries < FIRST_TRIES ? askSystem(opened, PATIENCE_MS, release) : opened);
    } catch (refusal) {
      const { name } = refusal as Error;
      if (REFUSALS[name] !== "engine" || tries === FIRST_TRIES) throw refusal;
      await new Promise((done) => setTimeout(done, pauseBeforeTry(tries - 1)));
    }
  }
}

/** Notices that the microphone is lost, and opens it again. Nothing about a device leaves the page. */
export function createMicrophoneWatch(capture: Capture, changes: DeviceChanges) {
  const devices = navigator.mediaDevices;
  const lookIntoChanges = changes.follow();
  /** The track that is listened to, and what became of it; times are those in which the computer was awake. */
  let bound: MediaStreamTrack | undefined;
  let hasEnded = false;
  let mutedAt: number | undefined;
  /** A track whose device is no longer the system's default input. */
  let left: MediaStreamTrack | undefined;
  /** Since when the audio context has stood still without a pause. */
  let stillSince: number | undefined;
  let isAsking = false;
  /** The latest question for a microphone. */
  let asked = 0;

  function bind(track: MediaStreamTrack): void {
    bound = track;
    hasEnded = track.readyState === "ended";
    // One that is silent from its start is muted by the person, and a new one would be, too.
    mutedAt = undefined;
    const onBound = (event: string, run: () => void) =>
      track.addEventListener(event, () => {
        if (bound === track) run();
      });
    onBound("ended", () => {
      hasEnded = true;
    });
    onBound("mute", () => {
      mutedAt = systemClock.awake();
    });
    onBound("unmute", () => {
      mutedAt = undefined;
    });
  }

  /** Whether the system's default input is no longer the device of this track. */
  async function isAnotherDevice(track: MediaStreamTrack): Promise<boolean> {
    const inputs = (await devices.enumerateDevices()).filter(({ kind }) => kind === "audioinput");
    const group = track.getSettings().groupId;
    const chosen = inputs.find(({ deviceId }) => deviceId === "default");
    const isGone = !inputs.some(({ groupId }) => groupId === group);
    return Boolean(group) && (isGone || (chosen !== undefined && chosen.groupId !== group));
  }

  function whyLost(track: MediaStreamTrack | undefined): LossReason | undefined {
    const now = systemClock.awake();
    const since = (moment: number | undefined) => (moment === undefined ? 0 : now - moment);
    if (!track || track.readyState === "ended" || hasEnded)
      return changes.isRecent() ? "route_change" : "media_reset";
    if (track === left) return "route_change";
    if (since(mutedAt) >= 3000) return "interruption";
    // A Resume restarts the context, which takes its time.
    return since(stillSince) >= 2000 ? "config_change" : undefined;
  }

  /** Answers why it can't be heard. */
  async function connect(stream: MediaStream, ctx: AudioContext): Promise<ReopenCode | "paused" | undefined> {
    if (!isLive(stream)) return "no_input";
    if (ctx.state !== "running") await askSystem(ctx.resume(), 2000).catch(() => {});
    if (!capture.live || capture.paused) return "paused";
    if ((ctx.state as string) !== "running") return "engine";
    hear(capture, "mic", stream);
    return undefined;
  }

  async function reopen(ctx: AudioContext, isLast: () => boolean): Promise<Reopened> {
    const listed = await askSystem(devices.enumerateDevices(), LIST_MS).catch(() => undefined);
    if (listed && !listed.some(({ kind }) => kind === "audioinput")) return { ok: false, code: "no_input" };
    const stream = await openDefault();
    // A later question may have been answered first, by the device that is the right one now.
    const code = isLast() ? await connect(stream, ctx).catch(() => "error" as const) : "busy";
    if (code) {
      release(stream);
      return { ok: false, code };
    }
    bound = undefined;
    return { ok: true };
  }

  return {
    async checkMicrophone(): Promise<MicrophoneCheck | undefined> {
      const { ctx, mic } = capture;
      if (!ctx || !capture.live || !mic) return undefined;
      const track = mic.getAudioTracks()[0];
      if (track && track !== bound) bind(track);
      if (track?.readyState === "live")
        await lookIntoChanges(async () => {
          left = (await isAnotherDevice(track)) ? track : undefined;
        });
      const stands = !capture.paused && ctx.state !== "running";
      stillSince = stands ? (stillSince ?? systemClock.awake()) : undefined;
      const reason = whyLost(track);
      return { lost: reason !== undefined, ...(reason && { reason }), paused: capture.paused };
    },
    /** Opens the default input into the same mixer: the meeting, the cutter and their clocks go on. */
    async reopenMicrophone(): Promise<Reopened> {
      const { ctx } = capture;
      if (!ctx || !capture.live) return { ok: false, code: "engine" };
      if (capture.paused) return { ok: false, code: "paused" };
      if (isAsking) return { ok: false, code: "busy" };
      isAsking = true;
      const question = ++asked;
      try {
        return await askSystem(reopen(ctx, () => question === asked));
      } catch (error) {
        return { ok: false, code: REFUSALS[(error as Error)?.name] ?? "error" };
      } finally {
        isAsking = false;
      }
    },
  };
}
