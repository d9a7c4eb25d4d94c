import type { MeetingRecord } from "./meeting-record.ts";
import type { GapMarker, GapPause } from "./piece.ts";

/** Keeps a stretch in which nothing was recorded, so that the transcript can tell of it. */
export function addGap(
  meeting: Pick<MeetingRecord, "segments">,
  { t0, at, pause }: { t0: number; at: number; pause: GapPause },
): void {
  const i = meeting.segments.length;
  const marker: GapMarker = { i, file: null, t0, dur: 0, lines: [], status: "done", at, pause };
  meeting.segments.push(marker);
}
