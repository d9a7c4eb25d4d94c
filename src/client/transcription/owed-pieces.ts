import type { Clock } from "../../base/clock.ts";
import type { LogEvent } from "../../base/log.ts";
import { type MeetingRecord, piecesOf, type Segment, wordCount } from "../../record/index.ts";
import { readPiece } from "./piece-file.ts";
import { sttLang } from "./piece-language.ts";
import type { PieceReader } from "./piece-reader.ts";

type OwedPiecesDeps = {
  clock: Pick<Clock, "now">;
  log: LogEvent;
  reader: PieceReader;
  isOn(): boolean;
  save(record: MeetingRecord): void;
};

type UpgradeOptions = {
  /** Pieces that are not read in this time keep the text they have. */
  budgetMs?: number;
  /** Younger pieces are left for a later turn: the server has just failed on them. */
  minAgeMs?: number;
};

const WORKERS = 2;
/** 0.2 s: nobody hears anything in less. */
const TOO_SHORT_BYTES = 6400;
/** With these the next piece would fare no better. */
const DOWN: readonly string[] = ["unhealthy", "offline", "timeout"];

/** The computer read this piece, or nobody could, while the server was meant to. */
export const isOwed = (piece: Segment): boolean => piece.serverOwed === true && piece.engine !== "server";

/** Has the server read the saved sound of owed pieces; its text takes the place of theirs. */
export function createOwedPieces({ clock, log, reader, isOn, save }: OwedPiecesDeps) {
  const flights = new WeakMap<MeetingRecord, Promise<number>>();

  async function run(record: MeetingRecord, { budgetMs = 0, minAgeMs = 0 }: UpgradeOptions): Promise<number> {
    const began = clock.now();
    const isDue = (piece: Segment) => piece.file !== null && began - piece.at >= minAgeMs;
    const owed = piecesOf(record).filter((piece) => isOwed(piece) && isDue(piece));
    const isOver = () => budgetMs > 0 && clock.now() - began >= budgetMs;
    const waiting = [...owed];
    let [done, isUp] = [0, true];
    const work = async () => {
      while (isUp && isOn() && !isOver() && reader.languageFor(record)) {
        const piece = waiting.shift();
        if (!piece) return;
        const outcome = await replace(record, piece);
        if (outcome === "replaced") done++;
        if (outcome === "down") isUp = false;
      }
    };
    await Promise.all(Array.from({ length: WORKERS }, work));
    if (waiting.length === owed.length) return 0;
    if (done > 0) {
      reader.noteMajority(record);
      record.words = wordCount(record);
    }
    save(record);
    log("stt-upgrade", { done, of: owed.length, ms: clock.now() - began });
    return done;
  }

  async function replace(record: MeetingRecord, piece: Segment): Promise<"replaced" | "kept" | "down"> {
    const own = sttLang(piece.lang);
    const general = reader.languageFor(record)!;
    const pcm = await readPiece(piece.file!);
    // The meeting's one language never changes over a piece in the other.
    const isOtherLanguage = "lang" in general && own !== undefined && own !== general.lang;
    if (isOtherLanguage || !pcm || pcm.length < TOO_SHORT_BYTES) {
      delete piece.serverOwed;
      return "kept";
    }
    const language = "auto" in general && own ? { ...general, langHint: own } : general;
    const { gen } = piece;
    const outcome = await reader.ask(record, piece, pcm, { language });
    if (!("ack" in outcome)) {
      log("stt-upgrade-skip", { seq: piece.i, why: outcome.fallback });
      return DOWN.includes(outcome.fallback) ? "down" : "kept";
    }
    // It was said after the call, and its text was taken away meanwhile.
    if (piece.gen !== gen) return "kept";
    const heard = reader.take(record, piece, outcome, language);
    if (!heard) return "kept";
    Object.assign(piece, { lines: heard.lines, engine: "server", status: "done" });
    if (heard.lang) piece.lang = heard.lang;
    delete piece.serverOwed;
    delete piece.error;
    return "replaced";
  }

  return {
    /** Answers how many pieces got the server's text. A call while one runs for the meeting gets its answer. */
    upgrade(record: MeetingRecord, options: UpgradeOptions = {}): Promise<number> {
      const flight = flights.get(record) ?? run(record, options).finally(() => flights.delete(record));
      flights.set(record, flight);
      return flight;
    },
  };
}
