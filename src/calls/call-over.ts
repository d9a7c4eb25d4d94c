import type { Clock } from "../base/clock.ts";
import type { MeetingRecord } from "../record/index.ts";
import type { CallFamily } from "./family.ts";

/** So soon after it has begun the next call is seen to be one, also when the person only listens. */
const SEEN_WITHIN_MS = 25_000;

/**
 * Since when the recorded call is over, where that is known: it has let go of both devices and wasn't back. A muted listener
 * has not; then the next call says it, which may have begun in the same application.
 */
export function callOverAt(family: CallFamily, maybeBegun: CallFamily[], now: number): number | undefined {
  const overAt = family.ep?.hungUpAt ?? family.freeAt;
  if (overAt !== undefined) return overAt;
  const begun = maybeBegun.flatMap(({ input, use }) =>
    input.held ? [input.back] : use.held ? [use.back] : [],
  );
  const latest = begun.filter((at) => now - at <= SEEN_WITHIN_MS);
  return latest.length > 0 ? Math.min(...latest) : undefined;
}

export const tenths = (value: number): number => Math.round(value * 10) / 10;
export const secondOf = ({ elapsed }: MeetingRecord): number => tenths(Math.max(0, elapsed || 0));

/** The recorded second of a moment on the awake clock; null when the meeting didn't record yet. */
export function secondAt(meeting: MeetingRecord, at: number, clock: Clock): number | null {
  const now = clock.now();
  const from = at + now - clock.awake();
  const paused = meeting.segments.flatMap((piece) =>
    piece?.pause ? [{ from: piece.at - piece.pause.seconds * 1000, to: piece.at }] : [],
  );
  if (meeting.paused) paused.push({ from: meeting.paused.since, to: now });
  const pausedMs = paused.reduce((sum, gap) => sum + Math.max(0, gap.to - Math.max(gap.from, from)), 0);
  const second = secondOf(meeting) - Math.max(0, now - from - pausedMs) / 1000;
  return second >= 0 ? tenths(second) : null;
}
