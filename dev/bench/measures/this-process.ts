import { performance } from "node:perf_hooks";

/** Answers for how long the longest turn of the event loop has held up the others since. */
export function watchTurns(): () => number {
  let longest = 0;
  let began = performance.now();
  const turn = () => {
    const now = performance.now();
    longest = Math.max(longest, now - began);
    began = now;
  };
  const next = () => {
    turn();
    watch = setImmediate(next);
  };
  let watch = setImmediate(next);
  return () => {
    clearImmediate(watch);
    turn();
    return longest;
  };
}

/** The bytes that this process holds. */
export function memoryHeld(): number {
  const { heapUsed, external } = process.memoryUsage();
  return heapUsed + external;
}

/** The same without what nobody needs any more. */
export function memoryNeeded(): number {
  for (let i = 0; i < 4; i++) globalThis.gc!();
  return memoryHeld();
}
