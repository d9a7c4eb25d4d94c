import type { Clock, Timer } from "../../base/clock.ts";
import type { PersonalCall } from "../personal-calls.ts";

/** A call joined so soon after Record was pressed is the one to record, unless its application is for personal calls only. */
const JOIN_MS = 60_000;
/** Somebody on the phone when a recorded call begins has said goodbye by then, or stays in both calls and wants both. */
const GOODBYE_MS = 5 * 60_000;
/** Somebody who has been on the phone for longer than this isn't about to say goodbye. */
const LONG_CALL_MS = 30 * 60_000;

/**
 * Which personal calls pause the recording: those joined since Record or Resume was pressed. A call that was on already
 * is recorded on purpose.
 */
export function createPausingCalls(clock: Clock, onGoodbyeOver: () => void) {
  /** The calls that are on now, whether or not a meeting records. */
  const calls = new Map<string, PersonalCall>();
  /** Calls joined from then on pause the recording. */
  let pausesFrom = Number.NEGATIVE_INFINITY;
  let goodbye: Timer | undefined;

  const pauses = ({ since, isByChoice }: PersonalCall) => since >= pausesFrom + (isByChoice ? JOIN_MS : 0);

  function pressed(): void {
    clock.clearTimeout(goodbye);
    pausesFrom = clock.awake();
  }

  return {
    /** Record or Resume was pressed. */
    pressed,
    /** A recording has begun by itself, since a call was detected: the goodbye of an earlier call isn't part of it. */
    begunByItself(): void {
      pressed();
      const begun = pausesFrom;
      pausesFrom -= LONG_CALL_MS;
      goodbye = clock.setTimeout(() => {
        pausesFrom = begun;
        onGoodbyeOver();
      }, GOODBYE_MS);
    },
    started: (call: PersonalCall) => void calls.set(call.id, call),
    ended: (id: string) => void calls.delete(id),
    pauses,
    /** A call that is on now and pauses the recording. */
    pausing: (): PersonalCall | undefined => [...calls.values()].find(pauses),
    stop: () => clock.clearTimeout(goodbye),
  };
}
