import type { PauseState } from "../record/index.ts";

const FORGOTTEN_MS = 30 * 60_000;

/** Whoever paused a meeting so long ago has left it: no reminder waits for its end. */
export const isForgotten = (pause: Pick<PauseState, "since"> | undefined, now: number): boolean =>
  pause !== undefined && now - pause.since > FORGOTTEN_MS;
