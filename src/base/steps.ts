import { attempt } from "./attempt.ts";
import { breathe } from "./breathe.ts";

/** Work in the background gives way after so long: a recording may run. */
export const TURN_MS = 5;

/** Work in small steps, between which the application may do something else. */
export type Steps<Result = void> = Generator<void, Result, void>;

export function atOnce<Result>(steps: Steps<Result>): Result {
  for (;;) {
    const { done, value } = steps.next();
    if (done) return value;
  }
}

/**
 * Goes through a long list, which may lie on a slow disk, without holding up the application. An item that fails is passed
 * by.
 */
export async function inSteps<Item>(items: Iterable<Item>, work: (item: Item) => void): Promise<void> {
  let began = performance.now();
  for (const item of items) {
    attempt(() => work(item));
    if (performance.now() - began < TURN_MS) continue;
    await breathe();
    began = performance.now();
  }
}
