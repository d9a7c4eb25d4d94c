import type { CardClass } from "../../record/index.ts";
import type { GateLevel } from "./live-checks.ts";
import type { GroundParams } from "./live-classes.ts";

/** When a live card may be shown, how long it waits, and how many there are. */

/** Shares of common words: when a candidate is about a record, and when people have settled it. */
const ground: GroundParams = { topicBar: 0.2, guardShare: 0.6, guardLines: 3 };
/** How often the model checks a card before it is shown: see `GateLevel`. */
const gates: Record<CardClass, GateLevel> = {
  historical: "g2",
  numeric: "g2",
  commitment: "g2h",
  missing: "g2",
  dependency: "g3",
  other: "g3",
};

export const PARAMS = {
  /** A candidate is tested as soon as its newest evidence and the lines after it are so many lines. */
  tau: 2,
  /** So alike, a new candidate is one that is held already. */
  dupBar: 0.6,
  /** The temperature of a second check. */
  t2: 0.7,
  /** So many lines are said before the next card is shown. */
  rho: 6,
  maxHints: 4,
  ground,
  gates,
  /** What may become a card without resting on a record: all else is left to the minutes. */
  otherLive: ["risk", "open-issue", "question"],
  maxHeld: 24,
  maxShown: 60,
  /** So many seconds after its moment a card comes too late. */
  expireS: 120,
};
