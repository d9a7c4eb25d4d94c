/*
 * The rows of the share sheet act at one click and change under the pointer. Each guard drops a click that was
 * aimed at what stood there a moment before.
 */

type Times = { now?: () => number; ms?: number };

const GUARD_MS = 400;
const UNDO_GUARD_MS = 600;
const SPOT_PX = 8;

/** Nothing in a list is pressed right after the list has changed. */
export function createListGuard({ now = Date.now, ms = GUARD_MS }: Times = {}) {
  let shown = "";
  let changedAt = Number.NEGATIVE_INFINITY;
  return {
    observe(signature: string | null): void {
      const list = signature ?? "";
      if (list === shown) return;
      shown = list;
      changedAt = now();
    },
    allow: (): boolean => now() - changedAt >= ms,
  };
}

/** The second click of a double click must not land on the Undo that has just appeared in its place. */
export function createUndoGuard({ now = Date.now, ms = UNDO_GUARD_MS }: Times = {}) {
  let appearedAt: number | null = null;
  return {
    observe(present: boolean): void {
      appearedAt = present ? (appearedAt ?? now()) : null;
    },
    allow: (): boolean => appearedAt !== null && now() - appearedAt >= ms,
  };
}

/** A click on the spot of the last one counts only if the rows there are still the same; the next one counts again. */
export function createSpotGuard({ px = SPOT_PX }: { px?: number } = {}) {
  let last: { x: number; y: number; rows: string } | null = null;
  return {
    allow(x: number, y: number, rows: string): boolean {
      const before = last;
      last = { x, y, rows };
      const sameSpot = before && Math.abs(before.x - x) <= px && Math.abs(before.y - y) <= px;
      return !sameSpot || before.rows === rows;
    },
    reset(): void {
      last = null;
    },
  };
}
