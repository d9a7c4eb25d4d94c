import { PATIENCE_MS } from "../retry-pauses.ts";

/**
 * Waits for the system's answer: a device, a stream, a list, a running clock. Any such question may stay open for ever,
 * while the next one is answered at once. So this gives up after a while, and the next look asks anew: nothing may hold up
 * the recording. `onLate` takes an answer that comes when nobody waits for it any more.
 */
export function askSystem<Answer>(
  asked: Promise<Answer>,
  patienceMs = PATIENCE_MS,
  onLate?: (answer: Answer) => void,
): Promise<Answer> {
  return new Promise((done, fail) => {
    let isLate = false;
    const timer = setTimeout(() => {
      isLate = true;
      fail(new DOMException("The system doesn't answer", "AbortError"));
    }, patienceMs);
    asked
      .then((answer) => (isLate ? onLate?.(answer) : done(answer)), fail)
      .finally(() => clearTimeout(timer));
  });
}
