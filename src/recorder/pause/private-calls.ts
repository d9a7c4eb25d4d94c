import type { Clock, Timer } from "../../base/clock.ts";
import type { PersonalCall } from "../personal-calls.ts";

/** Who joins a call so soon after pressing Record means that one, unless its application is for private calls by itself. */
const JOIN_MS = 60_000;
/** Who joins a recorded call while still on the phone has said goodbye there by then, or stays in both and wants both. */
const GOODBYE_MS = 5 * 60_000;
/** Who has been on the phone for longer than that says no goodbye. */
const LONG_CALL_MS = 30 * 60_000;

/**
 * Which private calls pause the recording: those joined since Record or Resume was pressed. Who pressed it in the midst of
 * one records it on purpose.
 */
export function createPrivateCalls(clock: Clock, onGoodbyeOver: () => void) {
  /** Those going on now, whether or not a meeting records. */
  const calls = new Map<string, PersonalCall>();
  let joinedSince = Number.NEGATIVE_INFINITY;
  let goodbye: Timer | undefined;

  const pauses = ({ since, isByChoice }: PersonalCall) => since >= joinedSince + (isByChoice ? JOIN_MS : 0);

  function pressed(): void {
    clock.clearTimeout(goodbye);
    joinedSince = clock.awake();
  }

  return {
    /** Record or Resume was pressed. */
    pressed,
    /** A recording has begun by itself, since a call was detected. */
    begunByItself(): void {
      pressed();
      const begun = joinedSince;
      joinedSince -= LONG_CALL_MS;
      goodbye = clock.setTimeout(() => {
        joinedSince = begun;
        onGoodbyeOver();
      }, GOODBYE_MS);
    },
    started: (call: PersonalCall) => void calls.set(call.id, call),
    ended: (id: string) => void calls.delete(id),
    pauses,
    /** One that goes on and pauses the recording. */
    pausing: (): PersonalCall | undefined => [...calls.values()].find(pauses),
    stop: () => clock.clearTimeout(goodbye),
  };
}
