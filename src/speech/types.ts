/** One piece of a meeting's sound: an utterance, 16-bit little-endian mono at 16 kHz. */
export type SpeechPiece = {
  pcm: Uint8Array;
  /** Seconds; told from the sound when missing. */
  dur?: number;
  /** The piece's WAV, by which a server knows the meeting it belongs to. */
  file?: string | null;
};

/** `t` counts whole seconds from the start of the piece. */
export type SpeechLine = { t: number; text: string };

export type SpeechResult = {
  /** "ar", "en", another code that the engine gave, or "" for no speech. */
  lang: string;
  text?: string;
  lines: SpeechLine[];
  engine: "whisper-warm" | "cohere" | "server" | "whisper-cli";
  why?: SpeechWhy;
};

/** Why an answer is not the first choice's; "" when it is. */
export type SpeechWhy =
  | ""
  | "whisper-only"
  | "behind"
  | "unsure-lang"
  | "cohere-missing"
  | "cohere-other-language"
  | "cohere-empty"
  | "cohere-slow"
  | "cohere-failed"
  | "cohere-implausible"
  | "no-speech"
  | "loop-dropped"
  | NoWhisper;

/** Why the resident engine gave no text: it answered with an error, died or hung at the piece, or wasn't there. */
export type NoWhisper = "whisper-failed" | "whisper-lost" | "whisper-loading" | "whisper-missing";

/** No engine read the piece. */
export class Unheard extends Error {
  constructor(readonly why: NoWhisper) {
    super(`no speech engine is available (${why})`);
  }
}

/** What whisper heard. Without lines there was no speech, and `lang` and `p` mean nothing. */
export type WhisperAnswer = { lang: string; p: number; text: string; lines: SpeechLine[] };

/** An engine that holds one language at a time and answers with bare text. */
export type LanguageEngine = {
  installed(): boolean;
  ready(): boolean;
  /** Hears of a piece in its language that it could not take; may change its language in the background. */
  ensure(piece: SpeechPiece): unknown;
  /** Fails with `NoAnswer` when it takes too long. */
  call(piece: SpeechPiece): Promise<string>;
};

/** What the maker's server does with one piece. */
export type ServerPlan = {
  /** Ask the server before the local engine; otherwise only when that one fails. */
  first: boolean;
  send?: () => Promise<SpeechResult | undefined>;
  /** Marks a piece that was decoded here for a later upload. */
  owe?: () => void;
};

export type ServerHook = {
  plan(
    piece: SpeechPiece,
    now: { fast: boolean; localReady: boolean; fixed: string | undefined },
  ): ServerPlan | undefined | Promise<ServerPlan | undefined>;
};

export type DiagHook = (event: string, fields: Record<string, unknown>, level: "info") => void;

/** One line of the speech log: the event's name and its fields. */
export type SpeechLog = (record: { ev: string } & Record<string, unknown>) => void;
