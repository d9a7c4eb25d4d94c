import type { Clock } from "../base/clock.ts";
import { faultOf } from "../base/error-message.ts";
import { pcmSeconds } from "../base/wav.ts";
import { NoAnswer, within } from "../base/within.ts";
import { tidy } from "./heard-text.ts";
import type { LanguageEngine, SpeechLog, SpeechPiece } from "./types.ts";

type CohereBridgeDeps = {
  /** What OpenWhispr hears in a piece, in one language. */
  transcribe(piece: SpeechPiece, lang: string): Promise<string>;
  /** OpenWhispr can be asked now. */
  isUp(): boolean;
  langs: readonly string[];
  clock: Clock;
  log: SpeechLog;
};

/** The model changes its language when this many of the last `WINDOW` pieces are in the other one. */
const NEED = 5;
const WINDOW = 6;
const FAILURES = 3;
const COOL_MS = 60_000;

/** A call that takes longer most likely waits for the model to change. */
const budgetMs = ({ dur, pcm }: SpeechPiece) => Math.round(2500 + 300 * (dur || pcmSeconds(pcm.length)));

/**
 * The model of OpenWhispr, the owner's dictation application, holds one language at a time, and takes seconds to change. It
 * looks here like an engine for each language, of which only the one that is loaded is ready:
 * - free: pieces in the loaded language are read, or in any while it is unknown
 * - parked: a call took too long, or changes the language in the background; until it ends nothing else is sent
 * - cooling down, after failures in a row
 */
export function bridgeCohere({ transcribe, isUp, langs, clock, log }: CohereBridgeDeps) {
  let loaded: string | undefined;
  /** The languages of the last pieces, the oldest first. */
  let recent: string[] = [];
  let parked = 0;
  let errors = 0;
  let coolUntil = 0;
  const flying: string[] = [];

  const isFree = () => isUp() && parked === 0 && clock.now() >= coolUntil;
  const see = (lang: string) => {
    recent = [...recent, lang].slice(-WINDOW);
  };

  async function send(piece: SpeechPiece, lang: string): Promise<string> {
    flying.push(lang);
    try {
      return await transcribe(piece, lang);
    } finally {
      flying.splice(flying.indexOf(lang), 1);
    }
  }

  async function park(work: Promise<string>, lang: string, why: "switch" | "slow"): Promise<void> {
    const began = clock.now();
    parked++;
    try {
      await work;
      loaded = lang;
      errors = 0;
    } catch {
      loaded = undefined;
    }
    parked--;
    log({ ev: "live-bridge-back", lang, why, ms: clock.now() - began });
  }

  /** Counts a piece whose language isn't loaded. It doesn't wait: after enough of them, the model changes its language. */
  function vote(piece: SpeechPiece, lang: string): void {
    see(lang);
    const votes = recent.filter((one) => one === lang).length;
    // Two languages at once would have the model change to and fro.
    if (!isFree() || loaded === lang || votes < NEED || flying.length > 0) return;
    log({ ev: "live-bridge-switch", to: lang });
    void park(send(piece, lang), lang, "switch");
  }

  async function call(piece: SpeechPiece, lang: string): Promise<string> {
    see(lang);
    if (flying.some((other) => other !== lang)) throw new Error("OpenWhispr is busy in the other language");
    const work = send(piece, lang);
    try {
      const text = await within(clock, work, budgetMs(piece), "OpenWhispr");
      loaded = lang;
      errors = 0;
      return tidy(text);
    } catch (error) {
      if (error instanceof NoAnswer) void park(work, lang, "slow");
      else if (++errors >= FAILURES) {
        errors = 0;
        coolUntil = clock.now() + COOL_MS;
        log({ ev: "live-bridge-cooldown", error: faultOf(error, 100) });
      }
      throw error;
    }
  }

  const engineOf = (lang: string): LanguageEngine => ({
    installed: isUp,
    ready: () => isFree() && (loaded === undefined || loaded === lang),
    ensure: (piece) => vote(piece, lang),
    call: (piece) => call(piece, lang),
  });
  return {
    engines: Object.fromEntries(langs.map((lang) => [lang, engineOf(lang)])),
    /** Undefined while nobody knows. */
    loadedLang: () => loaded,
  };
}
