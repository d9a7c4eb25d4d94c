import { boolean, listOf, number, oneOf, orNull, recordOf, type Shaped, string } from "../base/shapes.ts";
import { FOLLOWUP_ITEM } from "./followup-card.ts";

export const CARD_CLASSES = [
  "historical",
  "numeric",
  "commitment",
  "dependency",
  "missing",
  "other",
] as const;
export type CardClass = (typeof CARD_CLASSES)[number];

/** What a candidate could become, and the records it rests on. */
export interface CandidateClass extends Shaped<typeof CANDIDATE_CLASS> {}
const CANDIDATE_CLASS = recordOf({
  status: oneOf(...CARD_CLASSES, "change"),
  /** The class holds; else the candidate counts as "other". */
  verified: boolean,
  why: string,
  cite: listOf(string),
});

/** What the model noticed, waiting until a further line has been said. */
export interface CardCandidate extends Shaped<typeof CANDIDATE> {}
const CANDIDATE = recordOf(
  {
    id: string,
    kind: string,
    type: string,
    text: string,
    /** The mark of the line it rests on, and of all its evidence. */
    at: string,
    evMarks: listOf(string),
    /** The second of its newest evidence. */
    evT: number,
    impact: oneOf("normal", "high"),
    g: CANDIDATE_CLASS,
  },
  {
    /** The earlier decision or open task that its words or its reason come from. */
    repeats: string,
  },
);

export interface StepCard extends Shaped<typeof STEP_CARD> {}
const STEP_CARD = recordOf({ kind: oneOf("ask", "check"), item: FOLLOWUP_ITEM });

export interface ShownCard extends Shaped<typeof SHOWN_CARD> {}
const SHOWN_CARD = recordOf({ text: string, cite: orNull(string), ev: listOf(string) });

/** A card that passed its checks and waits until the last one has stood for a while. */
export interface ReadyCard extends Shaped<typeof READY_CARD> {}
const READY_CARD = recordOf({
  text: string,
  cite: orNull(string),
  ev: listOf(string),
  /** On the wall clock: later than this it would interrupt for nothing. */
  dueMs: number,
  type: oneOf(...CARD_CLASSES),
  card: STEP_CARD,
  item: recordOf({ text: string, evMarks: listOf(string), g: CANDIDATE_CLASS }),
  /** The newest line's second when it was checked. */
  checkedT: number,
  /** The second of its newest evidence. */
  trigT: number,
});

export interface StepState extends Shaped<typeof STEP_STATE> {}
const STEP_STATE = recordOf({
  /** The second of the newest line that the model has read. */
  newFrom: number,
  /** Counts the candidates, for their ids. */
  n: number,
  /** All lists run from the oldest to the newest. */
  held: listOf(CANDIDATE),
  shown: listOf(SHOWN_CARD),
  queue: listOf(READY_CARD),
  /** How many lines there were when the last card was shown. */
  lastShown: orNull(number),
  cards: listOf(STEP_CARD),
  /** The earlier meetings that the last pass knew: ids of records mean nothing without them. */
  key: orNull(string),
});

/** What the live cards of one meeting remember between two passes. In a release the server makes such cards. */
export interface LiveCardState extends Shaped<typeof LIVE_CARD_STATE> {}
export const LIVE_CARD_STATE = recordOf({
  v: oneOf(1),
  /** Null before the first pass. */
  s: orNull(STEP_STATE),
  /** Estimated cost of the meeting's live-card requests so far, in US dollars. */
  usd: number,
});
