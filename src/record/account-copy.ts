import {
  boolean,
  listOf,
  number,
  oneOf,
  orNull,
  recordOf,
  type Shaped,
  string,
  tableOf,
  unknown,
} from "../base/shapes.ts";
import { LINE, PAUSE } from "./piece.ts";

/** The server's copy of a meeting, and what the server was last told of it. */
export interface ServerLink extends Shaped<typeof SERVER_LINK> {}
export const SERVER_LINK = recordOf(
  {},
  {
    /** The id that was chosen for the server, until its answer to the creation has arrived. */
    pendingId: string,
    /** Present once the server has the meeting. */
    id: string,
    /** The pieces that the server has taken, by their numbers. */
    acked: listOf(number),
    /** Those of `acked` that were sent without text, since no speech engine had been able to read them. */
    unread: listOf(number),
    status: string,
    rev: number,
    /** The account that the meeting belongs to. Absent for a guest's: the next account to sign in gets it. */
    user: string,
    /** An earlier version named a guest in `user`. Nobody can sign in as one, and so find the meeting. */
    guest: oneOf(true),
    /** Set when the account in `user` was deleted here: a digest of its address, by which its owner finds the meeting again. */
    left: string,
    /** The owner wants this one meeting on the server although its organisation's stay here. */
    override: oneOf(true),
    /** A guest had said no to the server before the account took the meeting over: an earlier yes of the account doesn't count. */
    isGuests: oneOf(true),
    /** The meeting was filed or renamed, and the server may not have heard of that yet. */
    untold: oneOf(true),
    sent: recordOf({
      orgId: orNull(string),
      orgState: oneOf("unsorted", "suggested", "filed"),
      resolvedBy: oneOf("auto", "user"),
      context: string,
      title: string,
    }),
    /** The meeting went up after it was finished here. */
    imported: boolean,
    /** The language that the server's transcription has settled on. */
    sttLang: string,
    /** The device that recorded it. */
    device: string,
  },
);

/** What the server makes of a meeting while it records. */
export interface LiveView extends Shaped<typeof LIVE_VIEW> {}
export const LIVE_VIEW = recordOf(
  {
    topic: orNull(string),
    topics: listOf(recordOf({ topic: string, at: string })),
    needsAction: listOf(tableOf(unknown)),
    feed: listOf(tableOf(unknown)),
    rev: number,
  },
  { cardsV: oneOf(1), cards: listOf(unknown) },
);

/** `auto`: the name was guessed from what was said. */
export interface Speaker extends Shaped<typeof SPEAKER> {}
const SPEAKER = recordOf({ key: string }, { name: string, auto: boolean });

/** A piece of the server's own transcript: lines, or a pause. */
export interface SpokenPiece extends Shaped<typeof SPOKEN_PIECE> {}
const SPOKEN_PIECE = recordOf({ t0: number, lines: listOf(LINE) }, { pause: PAUSE });

export interface SpeakersState extends Shaped<typeof SPEAKERS_STATE> {}
export const SPEAKERS_STATE = recordOf(
  {},
  {
    state: oneOf("none", "uploading", "processing", "done", "failed"),
    list: listOf(SPEAKER),
    /** The server's own transcript, with its speakers. */
    transcript: listOf(SPOKEN_PIECE),
    /** Which of the server's labels the record's own lines carry. */
    lines: string,
    /** The whole recording waits to be sent. */
    pending: boolean,
  },
);
