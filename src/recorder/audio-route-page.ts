import { isRecord } from "../base/is-record.ts";
import type { RunInPage } from "./page-globals.ts";
import { pageScript } from "./page-script.ts";
import type { PausedPage } from "./pause-page.ts";

/** Why the microphone counts as lost. */
export const REASONS = ["route_change", "config_change", "media_reset", "interruption"] as const;
export type LossReason = (typeof REASONS)[number];
/** Why it could not be opened again. */
export const CODES = ["no_input", "denied", "engine", "timeout", "error"] as const;

export type RouteCheck = { lost: boolean; reason?: string; paused: boolean };
export type Reopened = { ok: true } | { ok: false; code: string };

/** What the page remembers of its microphone; times are on the page's own clock. */
type Route = {
  /** Device changes heard of, and how many of them were looked into. */
  changes: number;
  examined: number;
  changedAt?: number;
  listening?: boolean;
  track?: MediaStreamTrack | undefined;
  ended?: boolean;
  mutedAt?: number | undefined;
  /** The system's default input is another device now. */
  moved?: boolean;
  /** Since when the audio context has stood still without a pause. */
  stillSince?: number | undefined;
  source?: AudioNode;
  busy?: boolean;
};
type RoutePage = PausedPage & { __route?: Route; __routeTag?: string | undefined };

const CHECK_JS = pageScript(async (): Promise<RouteCheck | undefined> => {
  try {
    const page = globalThis as unknown as RoutePage;
    const { ctx, mic } = page;
    if (!ctx || !page.live || !mic) return undefined;
    const now = performance.now();
    const route: Route = (page.__route ??= { changes: 0, examined: 0 });
    const devices = navigator.mediaDevices;
    if (!route.listening) {
      route.listening = true;
      devices.addEventListener("devicechange", () => {
        route.changes++;
        route.changedAt = performance.now();
      });
    }

    const track = mic.getAudioTracks()[0];
    if (track && track !== route.track) {
      route.track = track;
      route.ended = track.readyState === "ended";
      route.mutedAt = track.muted ? now : undefined;
      const onBound = (event: string, run: () => void) =>
        track.addEventListener(event, () => {
          if (route.track === track) run();
        });
      onBound("ended", () => {
        route.ended = true;
      });
      onBound("mute", () => {
        route.mutedAt = performance.now();
      });
      onBound("unmute", () => {
        route.mutedAt = undefined;
      });
    }

    if (route.changes > route.examined && track?.readyState === "live") {
      const upTo = route.changes;
      const inputs = (await devices.enumerateDevices()).filter(({ kind }) => kind === "audioinput");
      const group = track.getSettings().groupId;
      const chosen = inputs.find(({ deviceId }) => deviceId === "default");
      const isGone = !inputs.some(({ groupId }) => groupId === group);
      route.moved = Boolean(group) && (isGone || (chosen !== undefined && chosen.groupId !== group));
      route.examined = upTo;
    }

    const paused = (page.__mpAt ?? 0) > 0;
    const stands = !paused && ctx.state !== "running";
    route.stillSince = stands ? (route.stillSince ?? now) : undefined;
    const changedJustNow = route.changedAt !== undefined && now - route.changedAt < 5000;
    const since = (moment: number | undefined) => (moment === undefined ? 0 : now - moment);
    let reason: string | undefined;
    if (!track || track.readyState === "ended" || route.ended)
      reason = changedJustNow ? "route_change" : "media_reset";
    else if (route.moved) reason = "route_change";
    else if (since(route.mutedAt) >= 3000) reason = "interruption";
    // A Resume restarts the context, which takes its time.
    else if (since(route.stillSince) >= 2000) reason = "config_change";
    return reason ? { lost: true, reason, paused } : { lost: false, paused };
  } catch {
    return undefined;
  }
});

/** Opens the default input into the same mixer: the meeting, the cutter and their clocks go on. */
const REOPEN_JS = pageScript(async (): Promise<Reopened> => {
  const page = globalThis as unknown as RoutePage;
  const failed = (code: string): Reopened => ({ ok: false, code });
  const isPaused = () => (page.__mpAt ?? 0) > 0;
  const { ctx, node } = page;
  if (!ctx || !page.live || !node) return failed("engine");
  if (isPaused()) return failed("paused");
  const route: Route = (page.__route ??= { changes: 0, examined: 0 });
  if (route.busy) return failed("busy");
  const devices = navigator.mediaDevices;
  if (!devices) return failed("engine");
  const release = (stream: MediaStream | undefined) => {
    for (const track of stream?.getTracks() ?? []) track.stop();
  };
  let stream: MediaStream | undefined;
  route.busy = true;
  try {
    const listed = await devices.enumerateDevices().catch(() => undefined);
    if (listed && !listed.some(({ kind }) => kind === "audioinput")) return failed("no_input");
    stream = await devices.getUserMedia({
      audio: { echoCancellation: true, noiseSuppression: true, autoGainControl: true },
    });
    const examined = route.changes;
    if (stream.getAudioTracks()[0]?.readyState !== "live") {
      release(stream);
      return failed("no_input");
    }
    // Without a working output the promise of `resume` stays open for ever.
    if (ctx.state !== "running")
      await Promise.race([ctx.resume(), new Promise((done) => setTimeout(done, 2000))]);
    if (!page.live || isPaused()) {
      release(stream);
      return failed("paused");
    }
    if ((ctx.state as string) !== "running") {
      release(stream);
      return failed("engine");
    }
    const source = ctx.createMediaStreamSource(stream);
    source.connect(node, 0, 0);
    route.source?.disconnect();
    const old = page.mic;
    // Pause, resume and `finish` act on whatever `mic` is.
    page.mic = stream;
    Object.assign(route, {
      source,
      examined,
      track: undefined,
      ended: false,
      mutedAt: undefined,
      moved: false,
    });
    release(old);
    return { ok: true };
  } catch (error) {
    release(stream);
    const codes: Record<string, string> = {
      NotAllowedError: "denied",
      SecurityError: "denied",
      NotFoundError: "no_input",
      OverconstrainedError: "no_input",
      NotReadableError: "engine",
      AbortError: "engine",
    };
    return failed(codes[(error as Error)?.name] ?? "error");
  } finally {
    route.busy = false;
  }
});

const showStoppedJs = (title: string) =>
  pageScript((text) => {
    const page = globalThis as unknown as RoutePage;
    const tag = document.getElementById("tag");
    if (!tag) return false;
    page.__routeTag ??= tag.textContent ?? "";
    tag.textContent = text;
    tag.style.color = "#ff453a";
    tag.style.fontWeight = "600";
    return true;
  }, title);

const CLEAR_STOPPED_JS = pageScript(() => {
  const page = globalThis as unknown as RoutePage;
  const tag = document.getElementById("tag");
  if (!tag || page.__routeTag === undefined) return false;
  tag.textContent = page.__routeTag;
  page.__routeTag = undefined;
  tag.style.color = "";
  tag.style.fontWeight = "";
  return true;
});

/** The watch has a shorter limit of its own, by which it tells a page that hangs from one that is gone. */
const PATIENCE_MS = 60_000;

/** The microphone-loss watch's way into the recorder page. Nothing about a device leaves the page. */
export function pillRoute(run: RunInPage) {
  return {
    async check(): Promise<RouteCheck | undefined> {
      const answer = await run(CHECK_JS, PATIENCE_MS);
      return isRecord(answer) ? (answer as RouteCheck) : undefined;
    },
    async reacquire(): Promise<Reopened> {
      const answer = await run(REOPEN_JS, PATIENCE_MS);
      if (isRecord(answer) && answer.ok === true) return { ok: true };
      return { ok: false, code: isRecord(answer) ? String(answer.code) : "error" };
    },
    showStopped: async (title: string) => (await run(showStoppedJs(title))) === true,
    clearStopped: async () => (await run(CLEAR_STOPPED_JS)) === true,
  };
}
