/** Chance that repeats itself: the same seed gives the same week. */
export function createChance(seed: number) {
  let state = seed;
  /** From 0 up to 1. */
  function next(): number {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  }
  return {
    /** Happens so often in a hundred times. */
    often: (percent: number) => next() * 100 < percent,
    between: (least: number, most: number) => Math.round(least + next() * (most - least)),
    oneOf: <One>(list: readonly One[]): One => list[Math.floor(next() * list.length)]!,
  };
}

export type Chance = ReturnType<typeof createChance>;
