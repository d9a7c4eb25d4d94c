import { CARD_CLASSES, type CardClass } from "../../record/index.ts";

/** What happened in one pass of the live cards; numbers only, never any text. */
export type StepCounts = {
  calls: number;
  candidates: number;
  resolved: number;
  repaired: number;
  dup: number;
  cooling: number;
  errors: number;
  expired: number;
  shown: Record<CardClass, number>;
  /** Left to the minutes. */
  held: Record<CardClass, number>;
  failed: Record<CardClass, number>;
};

export function blankCounts(): StepCounts {
  const byClass = () =>
    Object.fromEntries(CARD_CLASSES.map((type) => [type, 0])) as Record<CardClass, number>;
  return {
    calls: 0,
    candidates: 0,
    resolved: 0,
    repaired: 0,
    dup: 0,
    cooling: 0,
    errors: 0,
    expired: 0,
    shown: byClass(),
    held: byClass(),
    failed: byClass(),
  };
}

/** The same for the log, under the names that its readers know. */
export function flat({ shown, held, failed, resolved, repaired, ...counts }: StepCounts) {
  const minutesOnly = CARD_CLASSES.reduce((sum, type) => sum + held[type], 0) - held.commitment;
  return {
    ...counts,
    histShown: shown.historical,
    histFailed: failed.historical,
    numShown: shown.numeric,
    numFailed: failed.numeric,
    ownShown: shown.commitment,
    ownFailed: failed.commitment,
    ownHeld: held.commitment,
    askShown: shown.missing,
    askFailed: failed.missing,
    depShown: shown.dependency + shown.other,
    depFailed: failed.dependency + failed.other,
    minutesOnly,
    repaired: repaired + resolved,
    // Nothing is counted under these names any more, but the readers of the log expect them.
    rejected: 0,
    budget: 0,
    slot: 0,
    undelivered: 0,
  };
}
