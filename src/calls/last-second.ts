import type { MeetingRecord } from "../record/index.ts";
import { type Moment, type Observed, secondIn } from "./observed-call.ts";

/** The quick end, the next call's beginning, or the call watch's long wait. */
type EndOfCall = "quick" | "next" | "late";

type Facts = {
  now: number;
  /** The recorded second of this moment. */
  second: number;
  /** The application of the recorded call, and all that are known. */
  family: Observed | undefined;
  families: Iterable<Observed>;
};

/** So soon after it has begun the next call is seen to be one, also when the person only listens. */
const SEEN_WITHIN_MS = 25_000;

/**
 * The recorded second from which on the meeting holds something else than its call, where that is known: another call
 * or a film has begun before the end. It may have let go of everything by then; but a muted listener has not.
 */
export function lastSecondOf(
  meeting: MeetingRecord,
  end: EndOfCall,
  { now, second, family, families }: Facts,
): number | null {
  const isNew = ({ at }: Moment) => now - at <= SEEN_WITHIN_MS;
  const leftS = !family?.back || isNew(family.back) ? secondIn(meeting, family?.letGo) : null;
  if (end === "next" && leftS !== null) return leftS;
  const begun = [...families].flatMap((each) => {
    const { began, mic, spk } = each;
    const beganS = secondIn(meeting, began);
    // A short sound is no call; and just before the end somebody may have said goodbye.
    if (beganS === null || !(mic || spk) || (each === family && end === "quick")) return [];
    return (leftS === null ? end !== "late" && isNew(began!) : beganS >= leftS) ? [beganS] : [];
  });
  if (begun.length > 0) return Math.min(...begun);
  return end === "quick" ? second : null;
}
