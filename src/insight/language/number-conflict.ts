import { type TypedNumber, typed } from "./read-numbers.ts";
import { remembered } from "./remembered.ts";

/** Which numbers tell two statements apart. */

/** Whole numbers under this are too common to compare. */
const SMALL = 13;
const isYear = (value: number): boolean => Number.isInteger(value) && value >= 1900 && value <= 2100;

/** A number that can tell two statements apart. */
export const strong = (value: number): boolean =>
  !isYear(value) && (value >= SMALL || !Number.isInteger(value));

export const strongTyped: (text: string) => readonly TypedNumber[] = remembered((text) =>
  typed(text).filter(({ v, pct }) => (pct ? v > 0 : strong(v))),
);

type Contradiction = {
  conflict: boolean;
  said: number[];
  recorded: number[];
  type: "pct" | "amount" | null;
};

/** Whether a record and what was said give different numbers. A percentage is never compared with an amount. */
export function contradiction(record: string, said: string): Contradiction {
  const [old, now] = [strongTyped(record), strongTyped(said)];
  if (old.length === 0 || now.length === 0) return agreement(old, now);
  const values = (list: readonly TypedNumber[], pct: boolean) => [
    ...new Set(list.filter((number) => number.pct === pct).map(({ v }) => v)),
  ];
  for (const type of ["pct", "amount"] as const) {
    const [a, b] = [values(old, type === "pct"), values(now, type === "pct")];
    // Where only one side has a value that the other lacks, it just says more: that is no conflict.
    if (a.some((v) => !b.includes(v)) && b.some((v) => !a.includes(v)))
      return { conflict: true, said: b, recorded: a, type };
  }
  return agreement(old, now);
}

const agreement = (old: readonly TypedNumber[], now: readonly TypedNumber[]): Contradiction => ({
  conflict: false,
  said: now.map(({ v }) => v),
  recorded: old.map(({ v }) => v),
  type: null,
});
