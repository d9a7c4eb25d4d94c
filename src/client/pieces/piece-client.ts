import type { Clock } from "../../base/clock.ts";
import { pcmSeconds } from "../../base/wav.ts";
import { within } from "../../base/within.ts";
import type { Api } from "../api/api.ts";
import type { SegmentAck } from "../api/meeting-shapes.ts";
import { type InSession, thisSession } from "../api/this-session.ts";
import { type FallbackReason, judgeFailure, type PieceFailure } from "./piece-failure.ts";

const AT_ONCE = 2;
const ATTEMPTS = 2;
/** A piece that takes longer is sooner read here. */
const ATTEMPT_MS = 8000;
const PAUSE_MS = 500;
const UNWELL_BEFORE_REST = 2;
const REST_MS = 30_000;

/** One utterance: 16-bit mono sound at 16 kHz. Times count seconds. */
export type PieceRequest = {
  serverId: string;
  seq: number;
  /** The meeting's language, for a server that can't tell; otherwise `auto`. */
  lang?: string | undefined;
  auto?: boolean;
  langHint?: "ar" | "en" | undefined;
  t0: number;
  dur: number;
  /** Only while the meeting records. */
  elapsed?: number | undefined;
  pcm: Uint8Array;
};

/** The server's limits; 0 or absent: none. */
type PieceLimits = { maxBytes?: number; maxSeconds?: number };

export type PieceOutcome =
  | ({ ack: SegmentAck; status: 200 } & Effort)
  | ({ fallback: FallbackReason; status: number } & Effort)
  /** Decided without asking the server. */
  | { fallback: FallbackReason; bytes?: number };

/** `secs` counts from the first attempt, pauses included. */
type Effort = { secs: number; bytes: number; attempts: number };

export type PieceClientDeps = { api: Pick<Api, "generation" | "putSegmentAudio">; clock: Clock };
export type PieceClient = ReturnType<typeof createPieceClient>;

/**
 * Has the pieces of one meeting read by the maker's server. It never fails and never waits long: whatever the server
 * can't do at once, the computer does. After repeated trouble it rests, longer each time until a piece succeeds.
 */
export function createPieceClient({ api, clock }: PieceClientDeps) {
  const inSlot = limitAtOnce(AT_ONCE);
  /** By sequence number: the answer, or the request that will bring it. */
  const known = new Map<number, Promise<PieceOutcome>>();
  const withText = new Set<number>();
  /** `peak`: the most requests that ran at once. */
  const stats = { requests: 0, peak: 0 };
  let running = 0;
  let offBecause: FallbackReason | undefined;
  let unwell = 0;
  let rests = 0;
  let restsUntil = 0;

  const isResting = () => clock.now() < restsUntil;

  function transcribe(piece: PieceRequest, limits: PieceLimits = {}): Promise<PieceOutcome> {
    const asked = known.get(piece.seq);
    if (asked) return asked;
    const refusal = refusalOf(piece, limits);
    if (refusal) return Promise.resolve(refusal);
    // Another account may sign in while the piece waits: no sound goes out under another's name.
    const inSession = thisSession(api);
    const outcome = inSlot(() => perform(piece, inSession));
    known.set(piece.seq, outcome);
    outcome.then((result) => {
      if ("ack" in result) withText.add(piece.seq);
      else known.delete(piece.seq);
    });
    return outcome;
  }

  function refusalOf(
    { lang, auto, pcm }: PieceRequest,
    { maxBytes, maxSeconds }: PieceLimits,
  ): PieceOutcome | undefined {
    const bytes = pcm.length;
    if (offBecause) return { fallback: offBecause };
    if (isResting()) return { fallback: "unhealthy" };
    if (!auto && !isLanguage(lang)) return { fallback: "noLanguage" };
    if ((maxBytes && bytes > maxBytes) || (maxSeconds && pcmSeconds(bytes) > maxSeconds))
      return { fallback: "tooLarge", bytes };
    return bytes < 2 ? { fallback: "rejected", bytes } : undefined;
  }

  async function perform(piece: PieceRequest, inSession: InSession): Promise<PieceOutcome> {
    const startedAt = clock.now();
    const effort = (attempts: number): Effort => ({
      secs: (clock.now() - startedAt) / 1000,
      bytes: piece.pcm.length,
      attempts,
    });
    for (let attempts = 1; ; attempts++) {
      try {
        const ack = await send(piece, inSession);
        unwell = rests = restsUntil = 0;
        return { ack, status: 200, ...effort(attempts) };
      } catch (error) {
        const failure = judgeFailure(error);
        if (failure.again === undefined || attempts === ATTEMPTS) {
          settle(failure);
          return { fallback: failure.why, status: failure.status, ...effort(attempts) };
        }
        const pauseMs = failure.again === "soon" ? PAUSE_MS : failure.again;
        await new Promise<void>((go) => clock.setTimeout(go, pauseMs));
      }
    }
  }

  async function send(
    { serverId, seq, lang, auto, langHint, t0, dur, elapsed, pcm }: PieceRequest,
    inSession: InSession,
  ): Promise<SegmentAck> {
    const line = new AbortController();
    const query = {
      ...(auto ? { langHint } : { lang: isLanguage(lang) ? lang : undefined }),
      t0,
      dur,
      elapsed,
    };
    const options = { signal: line.signal, timeoutMs: ATTEMPT_MS + 2000 };
    stats.requests++;
    stats.peak = Math.max(stats.peak, ++running);
    try {
      return await within(
        clock,
        inSession(() => api.putSegmentAudio(serverId, seq, query, pcm, options)),
        ATTEMPT_MS,
        "a piece",
      );
    } finally {
      line.abort();
      running--;
    }
  }

  /** What the last failure of a piece means for the pieces after it. */
  function settle({ why, isFinal, restMs = 0, isUnwell }: PieceFailure): void {
    if (isFinal) {
      offBecause = why;
      return;
    }
    restFor(restMs);
    if (!isUnwell || ++unwell < UNWELL_BEFORE_REST) return;
    restFor(REST_MS * Math.min(4, 2 ** rests));
    rests++;
    unwell = 0;
  }

  function restFor(ms: number): void {
    restsUntil = Math.max(restsUntil, clock.now() + ms);
  }

  return {
    transcribe,
    /** Whether a piece would be sent now. */
    healthy: () => !offBecause && !isResting(),
    /** Why no piece of this meeting is sent any more. */
    disabledReason: () => offBecause,
    /** Whether the server has read this piece. */
    hasText: (seq: number) => withText.has(seq),
    stats,
  };
}

function isLanguage(value: unknown): value is "ar" | "en" {
  return value === "ar" || value === "en";
}

/** Lets so many works run at once; the others wait in the order they came. */
function limitAtOnce(most: number) {
  const waiting: (() => void)[] = [];
  let running = 0;
  return async <Result>(work: () => Promise<Result>): Promise<Result> => {
    if (running < most) running++;
    else await new Promise<void>((go) => waiting.push(go));
    try {
      return await work();
    } finally {
      const next = waiting.shift();
      if (next) next();
      else running--;
    }
  };
}
