import { closeSync, openSync, readSync } from "node:fs";
import { attempt } from "../../base/attempt.ts";
import type { Clock } from "../../base/clock.ts";
import type { LogFields } from "../../base/log.ts";
import type { MeetingRecord } from "../../record/index.ts";
import { m4aInfo, sha256Of } from "../../recorder/index.ts";
import { RECORDING_TYPE } from "../answers/config.ts";
import type { SpeakersLimits } from "../api/account-shapes.ts";
import type { Api } from "../api/api.ts";
import { ApiError } from "../api/api-error.ts";
import type { RecordingUpload } from "../api/meeting-shapes.ts";
import { thisSession } from "../api/this-session.ts";
import { judgeUploadFailure } from "./upload-failure.ts";
import { isExpired, type RecordingStore, remove, type WaitingRecording } from "./waiting-recordings.ts";

export type SendingDeps = {
  api: Pick<Api, "generation" | "startRecordingUpload" | "getRecordingUpload" | "putRecordingChunk">;
  store: RecordingStore;
  clock: Clock;
  /** May the meeting's sound go to the server: yes, not yet, or never? */
  gate(meeting: MeetingRecord): "open" | "wait" | "closed";
  limits(): Promise<SpeakersLimits | null | undefined>;
  /** Nothing is sent meanwhile: the meeting needs the line. */
  isRecording(): boolean;
  note(fields: LogFields): void;
  /** What became of a recording: the server's word for it, or "none". */
  onState(id: string, state: string): void;
};

/** What is left of an attempt to send one recording. */
export type Sent = "gone" | "kept" | "busy" | "signedOut" | { retryMs: number | undefined };

/** The server has the whole recording. */
const FINAL = ["processing", "done", "failed"];
/** Less than a minute of talk. The gate is asked before each part: after a no, only the one under way still goes out. */
const CHUNK_BYTES = 256 * 1024;
const MOST_REFUSALS = 5;
/** Not ended here: a meeting that goes on makes a longer recording. */
const UNFINISHED = ["recording", "transcribing", "interrupted", "waiting"];

/**
 * Sends one whole recording, from wherever the server stands, and deletes its file once nobody will want it any more. The
 * file only serves to tell the voices apart: the meeting's own pieces of sound aren't touched.
 */
export function createSending(deps: SendingDeps) {
  const { api, store, clock, note } = deps;
  const refusals = new Map<string, number>();
  const digests = new Map<string, { of: string; sha256: string }>();

  function digestOf({ file, bytes, changedAt }: WaitingRecording): string {
    const of = `${bytes}@${changedAt}`;
    const known = digests.get(file);
    if (known?.of === of) return known.sha256;
    const sha256 = sha256Of(file);
    digests.set(file, { of, sha256 });
    return sha256;
  }

  function forget({ id, file }: WaitingRecording): "gone" {
    remove(file);
    refusals.delete(id);
    digests.delete(file);
    return "gone";
  }

  async function send(recording: WaitingRecording): Promise<Sent> {
    const { id, file, bytes } = recording;
    const meeting = attempt(() => store.load(id));
    const serverId = meeting?.server?.id;
    const drop = (code: string) => {
      forget(recording);
      note({ state: "dropped", code, ...(serverId && { serverId }) });
      if (meeting) attempt(() => deps.onState(id, "none"));
      return "gone" as const;
    };
    if (!meeting) return drop("no_meeting");
    if (isExpired(recording, clock.now())) return drop("expired");
    if (UNFINISHED.includes(meeting.status)) return "kept";
    const gate = attempt(() => deps.gate(meeting));
    if (gate === "closed") return drop("gate");
    if (gate !== "open" || !serverId) return "kept";

    const ask = thisSession(api);
    const limits = await deps.limits();
    if (limits === undefined) return { retryMs: undefined };
    if (limits === null) return drop("off");
    const seconds = m4aInfo(file)?.seconds ?? 0;
    if (seconds <= 0) return drop("bad_file");
    const { maxBytes, maxSeconds } = limits;
    if ((maxBytes && bytes > maxBytes) || (maxSeconds && seconds > maxSeconds)) return drop("too_large");

    try {
      return await upload({ recording, serverId, seconds, limits, ask, drop });
    } catch (error) {
      const failure = judgeUploadFailure(error);
      if (failure.kind === "signedOut") return "signedOut";
      if (failure.kind === "held") return deps.gate(meeting) === "closed" ? drop("gate") : "kept";
      if (failure.kind === "drop") return drop(failure.code);
      if (failure.kind === "refused") {
        const count = (refusals.get(id) ?? 0) + 1;
        if (count >= MOST_REFUSALS) return drop("refused");
        refusals.set(id, count);
      }
      const status = error instanceof ApiError ? error.status : 0;
      note({ state: "retry", code: failure.code, status, serverId });
      return { retryMs: failure.kind === "retry" ? failure.waitMs : undefined };
    }
  }

  async function upload({ recording, serverId, seconds, limits, ask, drop }: Upload): Promise<Sent> {
    const { id, file, bytes } = recording;
    const startedAt = clock.now();
    let count = 0;
    let restarts = 0;
    const mayRestart = (most: number) => ++restarts <= most;
    const begin = () =>
      ask(() =>
        api.startRecordingUpload(serverId, {
          contentType: RECORDING_TYPE,
          bytes,
          seconds: Math.round(seconds * 1000) / 1000,
          offsetSeconds: 0,
          sha256: digestOf(recording),
        }),
      );

    let progress = await begin();
    while (!FINAL.includes(progress.state)) {
      const { received } = progress;
      if (received >= bytes) {
        progress = await ask(() => api.getRecordingUpload(serverId));
        if (FINAL.includes(progress.state)) break;
        if (!mayRestart(3)) return { retryMs: undefined };
        progress = await begin();
        continue;
      }
      if (deps.isRecording()) return "busy";
      const chunkBytes = Math.min(
        CHUNK_BYTES,
        progress.chunkMaxBytes || CHUNK_BYTES,
        limits.chunkMaxBytes || CHUNK_BYTES,
      );
      const chunk = readPart(file, received, Math.min(chunkBytes, bytes - received));
      if (chunk.length === 0) return drop("bad_file");
      try {
        progress = await ask(() => api.putRecordingChunk(serverId, received, chunk));
        count++;
        // A server that takes chunks without getting further would be sent them for ever.
        const isStuck = !FINAL.includes(progress.state) && !(progress.received > received);
        if (isStuck && !mayRestart(20)) return { retryMs: undefined };
      } catch (error) {
        const { status, details = {} } = error instanceof ApiError ? error : { status: 0 };
        if (status === 409 && typeof details.received === "number") {
          if (!mayRestart(20)) return { retryMs: undefined };
          progress = { ...progress, state: "uploading", received: details.received };
        } else if (status === 409 && typeof details.state === "string") {
          if (FINAL.includes(details.state)) progress = { ...progress, state: details.state };
          else if (!mayRestart(3)) return { retryMs: undefined };
          else progress = await begin();
        } else if (status === 400 && details.field === "sha256") {
          digests.delete(file);
          if (!mayRestart(2)) return drop("hash");
          progress = await begin();
        } else throw error;
      }
    }
    forget(recording);
    note({ state: "sent", status: progress.state, count, ms: clock.now() - startedAt, serverId });
    attempt(() => deps.onState(id, progress.state));
    return "gone";
  }

  return send;
}

type Upload = {
  recording: WaitingRecording;
  serverId: string;
  seconds: number;
  limits: SpeakersLimits;
  ask: (call: () => Promise<RecordingUpload>) => Promise<RecordingUpload>;
  drop(code: string): "gone";
};

function readPart(file: string, from: number, bytes: number): Uint8Array {
  const part = Buffer.alloc(Math.max(1, bytes));
  const handle = openSync(file, "r");
  try {
    return part.subarray(0, readSync(handle, part, 0, part.length, from));
  } finally {
    closeSync(handle);
  }
}
