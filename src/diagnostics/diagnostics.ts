import { attempt } from "../base/attempt.ts";
import type { Clock } from "../base/clock.ts";
import type { AppLog, LogFields, LogLevel } from "../base/log.ts";
import { token } from "../base/token.ts";
import { createEnvironment, type EnvironmentDeps } from "./environment.ts";
import { createDiagExporter } from "./export-file.ts";
import { createMeetingEvents } from "./meeting-events.ts";
import { type ExecFile, readSignature, type Signature } from "./signature.ts";
import { createUploadQueue, type DiagUploadBody } from "./upload-queue.ts";

export type DiagOptions = EnvironmentDeps & {
  log: AppLog;
  clock: Clock;
  execPath: string;
  /** Without it the signature of an application on macOS stays unknown. */
  execFile?: ExecFile;
  /** Sends events to the maker's server; without it none are queued. */
  upload?: (body: DiagUploadBody) => Promise<unknown>;
  queueFile?: string;
  /** How much space is free, as one of a few bands. */
  disk?: () => string;
  /** While it says no, nothing about how the application is used is queued. */
  sharesUsage?: () => boolean;
  /** The account that product analytics are queued for. */
  ownerOf?: () => string | null;
  /** Lets product analytics wait until it is known whose they are. */
  holdAnalyticsAtStart?: boolean;
};

export type Diag = ReturnType<typeof createDiag>;
/** Reports one event; most modules ask only for this. It never throws. */
export type EmitDiag = Diag["emit"];

/**
 * Where every part of the application reports what happens to it, without content: ids, counts, codes and
 * timings. An event goes whole into the app log, and by strict rules to the maker's server.
 */
export function createDiag(options: DiagOptions) {
  const { log, clock, disk } = options;
  let signature: Signature = { kind: "pending", team: null };
  let reading: Promise<Signature> | undefined;

  const { env, perm, ctx } = createEnvironment(options, () => signature);
  const queue = createUploadQueue({
    clock,
    upload: options.upload,
    queueFile: options.queueFile,
    ownerOf: options.ownerOf ?? (() => null),
    sharesUsage: options.sharesUsage ?? (() => true),
    holdAnalyticsAtStart: options.holdAnalyticsAtStart ?? false,
    onSaveFailed: () => emit("diag.queue_save_failed", { code: "io" }, "warn"),
    client: () => {
      const { version, build, osVersion, os, sig, release, dist } = env();
      return { appVersion: version, build, os: osVersion || os, signature: sig, release, dist };
    },
  });

  /** `meetingId` is the meeting's id on the server; the event's own `serverId` stands in for it. */
  function emit(ev: string, fields: LogFields = {}, level: LogLevel = "info", meetingId?: string): void {
    attempt(() => log.log(ev, fields, level));
    attempt(() => queue.enqueue(ev, fields, level, meetingId || fields.serverId));
  }

  /** Once at start-up: takes up what the last run left to send, and tells which build runs where. */
  function init(): Promise<Signature> {
    reading ??= start();
    return reading;
  }

  async function start(): Promise<Signature> {
    queue.load();
    signature = await readSignature(options);
    const space = disk && attempt(disk);
    emit("app.env", { ...env(), ...perm(), disk: token(space, 12) || "unknown" });
    return signature;
  }

  const { flush, startUploader, stopUploader, dropWhere, holdAnalytics, persist } = queue;
  return {
    emit,
    init,
    perm,
    ctx,
    flush,
    startUploader,
    stopUploader,
    dropWhere,
    holdAnalytics,
    persist,
    ...createMeetingEvents({ emit, ctx, now: clock.now }),
    ...createDiagExporter({ log, now: clock.now, env, perm, emit }),
  };
}
