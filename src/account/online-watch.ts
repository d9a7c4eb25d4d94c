import { attempt } from "../base/attempt.ts";
import type { Clock } from "../base/clock.ts";

const LOOK_MS = 20_000;

/** Tells when the network has come back, so that what waited for the server goes out at once. Answers how to stop looking. */
export function watchOnline(clock: Clock, isOnline: () => boolean, onReturn: () => void): () => void {
  const look = () => attempt(isOnline) ?? true;
  let wasOnline = look();
  const looks = clock.setInterval(() => {
    const isBack = look();
    if (isBack && !wasOnline) onReturn();
    wasOnline = isBack;
  }, LOOK_MS);
  return () => clock.clearInterval(looks);
}
