import type { Clock } from "../base/clock.ts";
import { faultOf } from "../base/error-message.ts";
import { within } from "../base/within.ts";
import { type MeetingRecord, piecesOf, type Segment } from "../record/index.ts";
import { type LanguageRules, LEAST_PLAUSIBLE, plausibility, spoken } from "../speech/index.ts";
import type { StoreLog } from "./options.ts";
import { isOnDisk } from "./piece-audio.ts";

type FinalPassDeps = {
  /** 0: no second reading. */
  budgetMs: number;
  isOn(): boolean;
  rules: Pick<LanguageRules, "liveLangs" | "fixedLang">;
  /** The language that the dictation application has loaded; changing it takes seconds. */
  loadedLang(): string | undefined;
  read(piece: Segment, lang: string): Promise<string>;
  clock: Clock;
  log: StoreLog;
};

/** With less time than this left no further piece is begun, and none gets more than `PIECE_MS`. */
const LEAST_MS = 3000;
const PIECE_MS = 45_000;
const MOST_FAILURES = 3;

/**
 * The owner's dictation application, slower and better than the speech server, reads the finished meeting once more, as far
 * as the time goes. No release does this.
 */
export function createFinalPass(deps: FinalPassDeps) {
  const { budgetMs, isOn, rules, loadedLang, read, clock, log } = deps;

  return async function finalPass(meeting: MeetingRecord): Promise<number> {
    if (!(budgetMs > 0) || !isOn()) return 0;
    const pieces = byLanguage(piecesOf(meeting).filter(canBeBetter), loadedLang());
    if (pieces.length === 0) return 0;
    const began = clock.now();
    let upgraded = 0;
    let failures = 0;
    for (const piece of pieces) {
      const left = budgetMs - (clock.now() - began);
      if (left < LEAST_MS || failures >= MOST_FAILURES || meeting.dropped) break;
      const lang = piece.lang!;
      try {
        const text = await within(clock, read(piece, lang), Math.min(left, PIECE_MS), "the final pass");
        if (!isBetter(text, piece, lang)) continue;
        piece.lines = [{ t: piece.lines[0]!.t, text }];
        piece.engine = "cohere";
        piece.final = true;
        upgraded++;
      } catch (error) {
        failures++;
        log({ ev: "meeting-final-pass-failed", i: piece.i, error: faultOf(error, 120) });
      }
    }
    log({ ev: "meeting-final-pass", id: meeting.id, upgraded, of: pieces.length, ms: clock.now() - began });
    return upgraded;
  };

  function canBeBetter(piece: Segment): boolean {
    const fixed = rules.fixedLang();
    return (
      piece.status === "done" &&
      piece.engine === "whisper-warm" &&
      piece.lines.length > 0 &&
      rules.liveLangs().includes(piece.lang ?? "") &&
      (!fixed || piece.lang === fixed) &&
      isOnDisk(piece)
    );
  }

  function byLanguage(pieces: Segment[], loaded: string | undefined): Segment[] {
    const langs = [...new Set([loaded, ...rules.liveLangs()])];
    return langs.flatMap((lang) => pieces.filter((piece) => piece.lang === lang));
  }
}

/** Whether the second reading of a piece takes the place of the first. */
function isBetter(text: string, { lines }: Segment, lang: string): boolean {
  if (!spoken(text)) return false;
  const score = plausibility(text, lang);
  const before = plausibility(lines.map((line) => line.text).join(" "), lang);
  return score >= LEAST_PLAUSIBLE || before <= score;
}
