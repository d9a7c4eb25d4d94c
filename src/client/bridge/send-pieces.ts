import type { Clock, Timer } from "../../base/clock.ts";
import type { LogEvent } from "../../base/log.ts";
import type { Meetings } from "../../meetings/index.ts";
import type { MeetingRecord } from "../../record/index.ts";
import type { Api } from "../api/api.ts";
import { codeOf } from "../api/api-error.ts";
import type { SegmentAnswer } from "../api/meeting-shapes.ts";
import { segmentBody } from "../records/segment-body.ts";
import { backoff } from "../waits.ts";
import type { Creation } from "./create-on-server.ts";
import type { KeepLive } from "./keep-live.ts";
import { isPassing } from "./passing-failure.ts";
import type { Rules } from "./rules.ts";
import { elapsedOf, markAcked, unsentPieces } from "./sent-pieces.ts";
import type { Track } from "./works.ts";

type SendPiecesDeps = {
  store: Meetings;
  api: Pick<Api, "putSegment">;
  clock: Clock;
  log: LogEvent;
  rules: Pick<Rules, "sendable">;
  creation: Pick<Creation, "ensureCreated">;
  keepLive: Pick<KeepLive, "beat" | "readSoon">;
  track: Track;
};

/** So many failed runs in a row; after them the next piece tries again. */
const MAX_RETRIES = 12;

/** Sends the text of a meeting while it records, piece by piece and in order. `src/client/transcription/` sends the sound. */
export function createPieceRoad({
  store,
  api,
  clock,
  log,
  rules,
  creation,
  keepLive,
  track,
}: SendPiecesDeps) {
  const flights = new Map<MeetingRecord, { again: boolean; over: Promise<void> }>();
  const retries = new Map<MeetingRecord, { failures: number; timer: Timer | undefined }>();

  /** Sends what the server doesn't have. A call while pieces are on their way has the same run look once more. */
  function pump(record: MeetingRecord): void {
    const flight = flights.get(record);
    if (flight) {
      flight.again = true;
      return;
    }
    const own = { again: true, over: Promise.resolve() };
    const run = async () => {
      while (own.again) {
        own.again = false;
        await send(record);
      }
    };
    flights.set(record, own);
    own.over = track(run().finally(() => flights.delete(record)));
  }

  /** The end of a meeting sends what is left by itself: a piece that came after it would be refused. */
  const maySend = (record: MeetingRecord) => record.status !== "summarizing" && rules.sendable(record);

  async function send(record: MeetingRecord): Promise<void> {
    if (!maySend(record)) return;
    try {
      await creation.ensureCreated(record, { status: "recording" });
    } catch (error) {
      return retryLater(record, error);
    }
    let last: SegmentAnswer | undefined;
    try {
      for (const { piece, seq } of unsentPieces(record)) {
        if (!maySend(record)) break;
        const { gen, status } = piece;
        const elapsed = record.status === "recording" ? elapsedOf(record) : undefined;
        const body = segmentBody(piece, elapsed);
        last = await api.putSegment(record.server!.id!, seq, body);
        // Call detection may have emptied the piece's text meanwhile: then the piece goes again, without text.
        if (piece.gen === gen) markAcked(record, seq, { isUnread: status === "error" });
        else pump(record);
        if (last.rev !== undefined) record.server = { ...record.server, rev: last.rev };
      }
    } catch (error) {
      if (isPassing(error)) {
        store.saveQuietly(record);
        return retryLater(record, error);
      }
      const code = codeOf(error);
      log("segment-refused", { code });
      if (code === "conflict") record.server = { ...record.server, status: "done" };
    }
    stopRetrying(record);
    if (!last) return;
    store.saveQuietly(record);
    keepLive.beat(record);
    if (last.nextPassInMs !== undefined) keepLive.readSoon(record, last.nextPassInMs);
  }

  function retryLater(record: MeetingRecord, error: unknown): void {
    const { failures = 0, timer } = retries.get(record) ?? {};
    if (!isPassing(error)) return;
    clock.clearTimeout(timer);
    const next = { failures: failures + 1, timer: undefined as Timer | undefined };
    retries.set(record, next);
    if (next.failures > MAX_RETRIES) return;
    const waitMs = backoff(failures, { base: 2000, cap: 60_000 });
    next.timer = clock.setTimeout(() => pump(record), waitMs);
  }

  function stopRetrying(record: MeetingRecord): void {
    clock.clearTimeout(retries.get(record)?.timer);
    retries.delete(record);
  }

  return {
    pump,
    stopRetrying,
    /** Resolves once no piece of the meeting is on its way. */
    settled: (record: MeetingRecord): Promise<void> => flights.get(record)?.over ?? Promise.resolve(),
  };
}
