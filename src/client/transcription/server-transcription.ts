import { attempt } from "../../base/attempt.ts";
import type { Meetings } from "../../meetings/index.ts";
import { type MeetingRecord, piecesOf, type Segment } from "../../record/index.ts";
import type { ServerHook, ServerPlan, SpeechPiece, SpeechResult } from "../../speech/index.ts";
import type { Api } from "../api/api.ts";
import { createOwedPieces, isOwed } from "./owed-pieces.ts";
import { refOf } from "./piece-file.ts";
import { createPieceReader, type Language, type PieceReaderDeps } from "./piece-reader.ts";
import { createServerInfo } from "./server-info.ts";
import type { SttSwitch } from "./stt-switch.ts";

type ServerTranscriptionDeps = Omit<PieceReaderDeps, "api" | "info" | "save"> & {
  api: Pick<Api, "generation" | "getConfig" | "putSegmentAudio">;
  meetings: Pick<Meetings, "cur" | "load" | "saveQuietly">;
  stt: SttSwitch;
};

/**
 * Decides for each recorded piece whether the maker's server reads it, and sees to it that the server reads later what
 * it was meant to read and couldn't. The sound goes only where the text may go.
 */
export function createServerTranscription(deps: ServerTranscriptionDeps) {
  const { api, clock, log, meetings, stt } = deps;
  const info = createServerInfo({ api, clock });
  const save = (record: MeetingRecord) => void meetings.saveQuietly(record);
  const reader = createPieceReader({ ...deps, info, save });
  const mode = () => stt.mode(info.get()?.available);
  const { upgrade } = createOwedPieces({ clock, log, reader, isOn: () => mode() !== "off", save });

  function find(file: string | null | undefined): { record: MeetingRecord; piece: Segment } | undefined {
    const ref = refOf(file);
    if (!ref) return undefined;
    const { cur } = meetings;
    const record = cur?.id === ref.meetingId ? cur : attempt(() => meetings.load(ref.meetingId));
    const piece = record?.segments[ref.index];
    return record && piece ? { record, piece } : undefined;
  }

  async function send(
    record: MeetingRecord,
    piece: Segment,
    { pcm }: SpeechPiece,
    language: Language,
  ): Promise<SpeechResult | undefined> {
    const elapsed = record.status === "recording" ? Math.max(0, Math.round(record.elapsed)) : undefined;
    const outcome = await reader.ask(record, piece, pcm, { language, elapsed });
    if (!("ack" in outcome)) {
      const { fallback: why, ...effort } = outcome;
      log("stt-fallback", { seq: piece.i, why, ...effort });
      return undefined;
    }
    const heard = reader.take(record, piece, outcome, language);
    if (!heard) return undefined;
    if (heard.lang) piece.lang = heard.lang;
    reader.noteMajority(record);
    const lines = heard.lines.map(({ t, text }) => ({ t: Math.max(0, Math.floor(t - piece.t0)), text }));
    return {
      lang: heard.lang,
      text: lines.map(({ text }) => text).join(" "),
      lines,
      engine: "server",
      why: lines.length > 0 ? "" : "no-speech",
    };
  }

  const plan: ServerHook["plan"] = (speech, { fast, localReady, fixed }): ServerPlan | undefined => {
    if (stt.isOff) return undefined;
    void info.refresh();
    const isMeant = mode() !== "off" || stt.mayUpgrade(info.get()?.available);
    const found = isMeant && find(speech.file);
    if (!found) return undefined;
    const { record, piece } = found;
    const language = mode() === "off" ? undefined : reader.languageFor(record, fixed);
    const way = language && { send: () => send(record, piece, speech, language) };
    if (mode() === "fallback") return way && { first: fast || !localReady, ...way };
    const owe = () => {
      if (piece.engine !== "server") piece.serverOwed = true;
    };
    return { first: way !== undefined, ...way, owe };
  };

  return {
    plan,
    upgrade,
    refreshInfo: async (): Promise<void> => (stt.isOff ? undefined : info.refresh()),
    owed: (record: MeetingRecord): boolean => piecesOf(record).some(isOwed),
    /** Marks a piece that no engine here could read for the server; answers whether it did so now. */
    oweFailed(_record: MeetingRecord, piece: Segment): boolean {
      const isOut = piece.pause || piece.engine === "server" || piece.serverOwed || stt.isOff;
      if (isOut || info.get()?.available === false) return false;
      piece.serverOwed = true;
      log("stt-owe-failed", { seq: piece.i });
      return true;
    },
  };
}
