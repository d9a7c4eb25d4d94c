import type { Clock } from "../../base/clock.ts";
import type { LogEvent } from "../../base/log.ts";
import type { MeetingRecord, Segment, TranscriptLine } from "../../record/index.ts";
import type { SegmentAck } from "../api/meeting-shapes.ts";
import {
  createPieceClient,
  type PieceClient,
  type PieceClientDeps,
  type PieceOutcome,
} from "../pieces/piece-client.ts";
import { seqOf } from "../records/segment-body.ts";
import { hintOf, majorityOf, type SttLang, settledLang, sttLang } from "./piece-language.ts";
import type { createServerInfo } from "./server-info.ts";

export type PieceReaderDeps = {
  api: PieceClientDeps["api"];
  clock: Clock;
  log: LogEvent;
  info: Pick<ReturnType<typeof createServerInfo>, "get">;
  /** The meeting's id on the server, while its text may go there. */
  openId(record: MeetingRecord): string | undefined;
  /** The server has this piece now. */
  onAck(record: MeetingRecord, seq: number, ack: SegmentAck): void;
  save(record: MeetingRecord): void;
};

export type PieceReader = ReturnType<typeof createPieceReader>;
export type Language = { auto: true; langHint: SttLang | undefined } | { lang: SttLang };
/** `t` counts from the start of the meeting. */
export type Heard = { lines: TranscriptLine[]; lang: SttLang | "" };

/**
 * Decides in which language the server hears a piece, sends it the sound and takes the text. The log hears of numbers and
 * fixed words only.
 */
export function createPieceReader(deps: PieceReaderDeps) {
  const { api, clock, log, info, openId, onAck, save } = deps;
  const clients = new WeakMap<MeetingRecord, PieceClient>();

  function clientOf(record: MeetingRecord): PieceClient {
    const client = clients.get(record) ?? createPieceClient({ api, clock });
    clients.set(record, client);
    return client;
  }

  /** How the server is to hear a meeting now; undefined while it can't. `fixed`: the person has settled it. */
  function languageFor(record: MeetingRecord, fixed?: string): Language | undefined {
    if (!openId(record) || !clientOf(record).healthy()) return undefined;
    if (info.get()?.autoLanguage) return { auto: true, langHint: hintOf(record, fixed) };
    const lang = settledLang(record, fixed);
    if (lang) keepLang(record, lang);
    return lang && { lang };
  }

  function keepLang(record: MeetingRecord, lang: SttLang | undefined): void {
    if (!lang || record.server?.sttLang === lang) return;
    record.server = { ...record.server, sttLang: lang };
    save(record);
  }

  return {
    languageFor,
    async ask(
      record: MeetingRecord,
      piece: Segment,
      pcm: Uint8Array,
      { language, elapsed }: { language: Language; elapsed?: number | undefined },
    ): Promise<PieceOutcome> {
      // The owner's no may have come since the piece was meant for the server.
      const serverId = openId(record);
      if (!serverId) return { fallback: "cancelled" };
      const { maxBytes = 0, maxSeconds = 0 } = info.get() ?? {};
      const request = {
        serverId,
        seq: seqOf(piece, -1),
        ...language,
        t0: piece.t0,
        dur: piece.dur,
        elapsed,
        pcm,
      };
      return clientOf(record).transcribe(request, { maxBytes, maxSeconds });
    },
    /** What the server heard; undefined for an answer without a text, which is not one without speech. */
    take(
      record: MeetingRecord,
      piece: Segment,
      outcome: Extract<PieceOutcome, { ack: SegmentAck }>,
      language: Language,
    ): Heard | undefined {
      const { ack, secs, bytes, status, attempts } = outcome;
      const { segment, applied } = ack;
      if (!segment) return undefined;
      const seq = seqOf(piece, -1);
      const { lines } = segment;
      onAck(record, seq, ack);
      const isUnused = !applied && { applied };
      const effort = { secs: Number(secs.toFixed(2)), bytes, status, attempts };
      log("stt-piece", { seq, ...effort, lines: lines.length, ...isUnused });
      const lang = "lang" in language ? language.lang : (sttLang(segment.lang) ?? language.langHint);
      return { lines, lang: lang ?? "" };
    },
    /** After a piece got its language from the server, the meeting's may be another one. */
    noteMajority(record: MeetingRecord): void {
      if (info.get()?.autoLanguage) keepLang(record, majorityOf(record));
    },
  };
}
