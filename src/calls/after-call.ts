import type { MeetingRecord, Segment } from "../record/index.ts";

/** What people still say while they hang up belongs to the call. */
const AFTER_MARGIN_S = 1;

/**
 * Takes a piece that was recorded after the call out of the minutes. Its lines are kept aside; its raised `gen` makes
 * the server's copy follow, also when an older text of it is on its way there. Answers whether it did so now.
 */
function stripAfterCall(meeting: MeetingRecord, piece: Segment, position: number): boolean {
  const atS = meeting.callEnd?.atS;
  if (typeof atS !== "number" || !Number.isFinite(atS) || piece.pause) return false;
  if (typeof piece.t0 !== "number" || !(piece.t0 >= atS + AFTER_MARGIN_S)) return false;
  const had = (piece.lines?.length ?? 0) > 0;
  if (had) piece.afterCallLines = [...(piece.afterCallLines ?? []), ...piece.lines];
  piece.lines = [];
  piece.afterCall = true;
  delete piece.serverOwed;
  piece.gen = (typeof piece.gen === "number" ? piece.gen : 0) + 1;
  const seq = Number.isInteger(piece.i) ? piece.i : position;
  const { server } = meeting;
  if (had && server?.acked) server.acked = server.acked.filter((each) => each !== seq);
  return true;
}

/** The call ended at this recorded second: answers how many pieces came later, and how many of them had words. */
export function markAfterCall(
  meeting: MeetingRecord,
  second: number,
  signal: string,
): { marked: number; withText: number } {
  const found = { marked: 0, withText: 0 };
  if (!Number.isFinite(second) || second < 0) return found;
  meeting.callEnd = { atS: Math.round(second * 10) / 10, signal };
  meeting.segments.forEach((piece, position) => {
    const had = (piece?.lines?.length ?? 0) > 0;
    if (!piece || !stripAfterCall(meeting, piece, position)) return;
    found.marked++;
    if (had) found.withText++;
  });
  return found;
}

/** Words of such a piece that arrived only now; answers of how many pieces. */
export function applyAfterCall(meeting: MeetingRecord): number {
  let count = 0;
  if (!meeting.callEnd) return count;
  meeting.segments.forEach((piece, position) => {
    if (piece && piece.lines?.length > 0 && stripAfterCall(meeting, piece, position)) count++;
  });
  return count;
}
