import type { FollowupItem } from "./followup-card.ts";

/** What the live cards of one meeting remember between two passes. In a release the server makes such cards. */
export type LiveCardState = {
  v: 1;
  /** Null before the first pass. */
  s: StepState | null;
  /** Estimated cost of the meeting's live-card requests so far, in US dollars. */
  usd: number;
};

export type StepState = {
  /** The second of the newest line that the model has read. */
  newFrom: number;
  /** Counts the candidates, for their ids. */
  n: number;
  /** All lists run from the oldest to the newest. */
  held: CardCandidate[];
  shown: ShownCard[];
  queue: ReadyCard[];
  /** How many lines there were when the last card was shown. */
  lastShown: number | null;
  cards: StepCard[];
  /** The earlier meetings that the last pass knew: ids of records mean nothing without them. */
  key: string | null;
};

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
export type CandidateClass = {
  status: CardClass | "change";
  /** The class holds; else the candidate counts as "other". */
  verified: boolean;
  why: string;
  cite: string[];
};

/** What the model noticed, waiting until a further line has been said. */
export type CardCandidate = {
  id: string;
  kind: string;
  type: string;
  text: string;
  /** The mark of the line it rests on, and of all its evidence. */
  at: string;
  evMarks: string[];
  /** The second of its newest evidence. */
  evT: number;
  impact: "high" | "normal";
  g: CandidateClass;
  /** The earlier decision or open task that its words or its reason come from. */
  repeats?: string;
};

export type ShownCard = { text: string; cite: string | null; ev: string[] };

/** A card that passed its checks and waits until the last one has stood for a while. */
export type ReadyCard = ShownCard & {
  /** On the wall clock: later than this it would interrupt for nothing. */
  dueMs: number;
  type: CardClass;
  card: StepCard;
  item: Pick<CardCandidate, "text" | "evMarks" | "g">;
  /** The newest line's second when it was checked. */
  checkedT: number;
  /** The second of its newest evidence. */
  trigT: number;
};

export type StepCard = { kind: "ask" | "check"; item: FollowupItem };
