import type { Clock } from "../base/clock.ts";
import { faultOf } from "../base/error-message.ts";
import { pcmSeconds } from "../base/wav.ts";
import { NoAnswer, within } from "../base/within.ts";
import { askCohere } from "./ask-cohere.ts";
import { spoken } from "./heard-text.ts";
import { isKnown, type LiveLanguages, pickLang } from "./pick-language.ts";
import { wholeLoop } from "./repeated-sentence.ts";
import {
  type DiagHook,
  type LanguageEngine,
  type NoWhisper,
  type SpeechLog,
  type SpeechPiece,
  type SpeechResult,
  type SpeechWhy,
  Unheard,
  type WhisperAnswer,
} from "./types.ts";
import { NotThere, type WhisperEngine } from "./whisper-engine.ts";

export type HearingDeps = {
  clock: Clock;
  log: SpeechLog;
  languages: LiveLanguages;
  /** None: every piece takes the older path. */
  whisper: WhisperEngine | undefined;
  /** The older path, one program start for each piece; it takes what the resident engine could not. A release refuses it. */
  legacy?: (piece: SpeechPiece, how: { fast: boolean }) => Promise<SpeechResult>;
  /** Second engines by language, in the owner's dictation program, and whether they may be used now. */
  cohere?: Record<string, LanguageEngine>;
  cohereOn?: () => boolean;
  diagHook: () => DiagHook | undefined;
  /** A piece that held speech: its sound can serve to keep the engine warm. */
  heardSpeech: (piece: SpeechPiece) => void;
};

const BOOT_WAIT_MS = 6000;

/**
 * Turns one piece into timed lines on this computer, in a release by whisper alone. Whether the maker's server reads the
 * piece, before or after, is decided in `live-stt.ts`.
 */
export function createHearing(deps: HearingDeps) {
  const { clock, log, languages, whisper, legacy, cohere = {}, cohereOn = () => false } = deps;
  let loops = 0;

  return async function hear(piece: SpeechPiece, { fast }: { fast: boolean }): Promise<SpeechResult> {
    const dur = piece.dur || pcmSeconds(piece.pcm.length);
    const first = await askWhisper(piece);
    if (typeof first === "string") return takeOlderPath(piece, fast, first);
    if (!spoken(first.text)) return nothing("no-speech");
    if (first.text.length > 20) deps.heardSpeech(piece);

    const picked = pickLang(first, languages);
    let why: SpeechWhy = fast ? "behind" : "whisper-only";
    if (!fast && cohereOn()) {
      const step = { engines: cohere, accepted: languages.liveLangs(), log };
      const answer = await askCohere(piece, first, picked, step);
      if ("result" in answer) return answer.result;
      why = answer.why;
    }

    const { lang, answer } = await inAcceptedLanguage(piece, first, picked.lang);
    const copies = isKnown(first, languages.liveLangs()) ? 0 : wholeLoop(answer.lines);
    if (copies > 0) {
      noteLoop(copies, first, dur);
      return nothing("loop-dropped");
    }
    return { lang, text: answer.text, lines: answer.lines, engine: "whisper-warm", why };
  };

  async function takeOlderPath(piece: SpeechPiece, fast: boolean, why: NoWhisper): Promise<SpeechResult> {
    if (!legacy) throw new Unheard(why);
    try {
      return { ...(await legacy(piece, { fast })), why };
    } catch (error) {
      // The piece waits for the resident engine to come back, whatever the older path lacks.
      throw whisper ? new Unheard(why) : error;
    }
  }

  async function askWhisper(piece: SpeechPiece): Promise<WhisperAnswer | NoWhisper> {
    if (!whisper?.installed()) return "whisper-missing";
    if (!whisper.ready())
      await within(clock, whisper.ensure(), BOOT_WAIT_MS, "whisper start").catch(() => false);
    if (!whisper.ready()) return "whisper-loading";
    try {
      return await whisper.call(piece, { language: languages.fixedLang() ?? "auto" });
    } catch (error) {
      log({ ev: "live-fallback", from: "whisper", error: faultOf(error, 120) });
      if (error instanceof NotThere) return "whisper-loading";
      return error instanceof NoAnswer ? "whisper-lost" : "whisper-failed";
    }
  }

  /** A piece that whisper took for a language nobody speaks here is heard once more in the likeliest one. */
  async function inAcceptedLanguage(piece: SpeechPiece, first: WhisperAnswer, picked: string) {
    const fixed = languages.fixedLang();
    if (fixed) return { lang: fixed, answer: first };
    if (languages.liveLangs().includes(first.lang)) return { lang: first.lang, answer: first };
    const second = whisper?.ready()
      ? await whisper.call(piece, { language: picked }).catch(() => undefined)
      : undefined;
    return { lang: picked, answer: second && spoken(second.text) ? second : first };
  }

  function noteLoop(copies: number, { lang, p }: WhisperAnswer, dur: number): void {
    loops++;
    const guess = /^[a-z]{2,3}$/.test(lang) ? lang : "other";
    log({ ev: "live-loop-dropped", copies, guess, p: round(p, 2), dur: round(dur, 1), total: loops });
    try {
      const fields = { code: "unsure_lang", count: copies, lang: guess, ms: Math.round(dur * 1000) };
      deps.diagHook()?.("speech.loop_dropped", fields, "info");
    } catch {
      // diagnostics never cost a line of the transcript
    }
  }
}

function nothing(why: SpeechWhy): SpeechResult {
  return { lang: "", text: "", lines: [], engine: "whisper-warm", why };
}

function round(value: number, digits: number): number {
  return Number(value.toFixed(digits));
}
