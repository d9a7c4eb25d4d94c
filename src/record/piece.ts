import {
  boolean,
  listOf,
  number,
  oneOf,
  orNull,
  recordOf,
  type Shaped,
  string,
  vital,
} from "../base/shapes.ts";

/** `t` is the recorded second; `sp` the speaker's key, once the server has told the voices apart. */
export interface TranscriptLine extends Shaped<typeof LINE> {}
export const LINE = recordOf({ t: number, text: vital(string) }, { sp: string });

export type PauseReason = Shaped<typeof PAUSE_REASON>;
export const PAUSE_REASON = oneOf("manual", "call", "interruption");

export interface GapPause extends Shaped<typeof PAUSE> {}
export const PAUSE = recordOf({ seconds: number, reason: PAUSE_REASON });

/** One audio piece: an utterance cut by the recorder. */
export interface Segment extends Shaped<typeof PIECE> {}
export const PIECE = recordOf(
  {
    i: number,
    /** Where the piece's WAV lies; null when no disk took it. */
    file: orNull(string),
    t0: number,
    dur: number,
    lines: listOf(LINE),
    status: oneOf("done", "pending", "error", "waiting"),
    at: number,
  },
  {
    lang: string,
    engine: string,
    error: string,
    waitFor: oneOf("download", "engine"),
    /** How often the speech server died or hung at this piece. */
    lost: number,
    /** The pass at the end of the meeting replaced the text. */
    final: oneOf(true),
    /** The server still has to read this piece's audio. */
    serverOwed: oneOf(true),
    afterCall: boolean,
    afterCallLines: listOf(LINE),
    gen: number,
    /** Set on a gap marker only. */
    pause: PAUSE,
  },
);

/** A paused stretch, kept among the pieces: no file, no sound, one line in the transcript. */
export type GapMarker = Segment & { file: null; dur: 0; pause: GapPause };

/** The recorder cuts a piece after this time at the latest, so the text of what is said may come that much later. */
export const LONGEST_PIECE_S = 12;
