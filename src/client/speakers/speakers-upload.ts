import type { Timer } from "../../base/clock.ts";
import type { LogFields, LogLevel } from "../../base/log.ts";
import type { Api } from "../api/api.ts";
import { backoff } from "../waits.ts";
import { createSending, type SendingDeps } from "./send-recording.ts";
import { createSpeakersOffer } from "./speakers-offer.ts";
import { waitingRecordings } from "./waiting-recordings.ts";

/** The next look, while a meeting records. */
const BUSY_MS = 60_000;
/** The next look, while recordings wait for their meeting's end or for a yes. */
const KEPT_MS = 5 * 60_000;
const SHORTEST_MS = 1000;
const BACKOFF = { base: 5000, cap: 10 * 60_000 };

type SpeakersUploadDeps = Pick<SendingDeps, "store" | "clock" | "gate" | "onState"> & {
  api: SendingDeps["api"] & Pick<Api, "getConfig">;
  isSignedIn(): boolean;
  report(event: string, fields: LogFields, level: LogLevel): void;
};

/**
 * Sends the whole recording of each finished meeting to the server, which tells the voices apart. It works in the
 * background and never holds the minutes back: without it they only carry no speakers.
 */
export function createSpeakersUpload(deps: SpeakersUploadDeps) {
  const { api, store, clock } = deps;
  const note = (fields: LogFields) =>
    deps.report(
      "upload.recording",
      fields,
      fields.state === "retry" || fields.state === "config_failed" ? "warn" : "info",
    );
  const offer = createSpeakersOffer({ api, clock, note });
  const isRecording = () => store.cur?.status === "recording";
  const send = createSending({ ...deps, limits: offer.refresh, isRecording, note });
  let running: Promise<void> | undefined;
  let isOwed = false;
  let isStopped = false;
  let failures = 0;
  let timer: Timer | undefined;

  /** Tries every recording once; answers when to come again, if at all. */
  async function pass(): Promise<number | undefined> {
    const onExpired = () => note({ state: "dropped", code: "expired" });
    const recordings = await waitingRecordings(store, clock.now(), onExpired);
    if (recordings.length === 0) failures = 0;
    if (recordings.length === 0 || !deps.isSignedIn()) return undefined;
    if (isRecording()) return BUSY_MS;
    const waits: number[] = [];
    let hasFailed = false;
    let hasKept = false;
    for (const recording of recordings) {
      if (isStopped) return undefined;
      const sent = await send(recording);
      if (sent === "signedOut") return undefined;
      if (sent === "kept") hasKept = true;
      if (sent === "busy") {
        waits.push(BUSY_MS);
        break;
      }
      if (typeof sent === "object") {
        hasFailed = true;
        if (sent.retryMs !== undefined) waits.push(sent.retryMs);
      }
    }
    const failed = hasFailed ? failures++ : undefined;
    if (!hasFailed) failures = 0;
    if (waits.length > 0) return Math.min(...waits);
    if (failed !== undefined) return backoff(failed, BACKOFF);
    return hasKept ? KEPT_MS : undefined;
  }

  async function run(): Promise<void> {
    while (isOwed && !isStopped) {
      isOwed = false;
      clock.clearTimeout(timer);
      try {
        const waitMs = await pass();
        if (waitMs !== undefined && !isStopped)
          timer = clock.setTimeout(() => void kick(), Math.max(SHORTEST_MS, waitMs));
      } catch {
        note({ state: "pass_failed" });
      }
    }
  }

  /** Looks for recordings now, or once more after the running look; answers when that is over. */
  function kick(): Promise<void> {
    isOwed = true;
    running ??= run().finally(() => {
      running = undefined;
    });
    return running;
  }

  return {
    kick,
    /** Learns from the server whether it tells voices apart. */
    refresh: offer.refresh,
    /** Whether a meeting that starts now keeps a whole recording. */
    wanted: offer.wanted,
    stop(): void {
      isStopped = true;
      clock.clearTimeout(timer);
    },
  };
}
