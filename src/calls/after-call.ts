import { audioPieces, type MeetingRecord, type Segment } from "../record/index.ts";

/** What people still say while they hang up belongs to the call. */
const AFTER_MARGIN_S = 1;

const piecesAfterCall = (meeting: MeetingRecord): Segment[] => {
  const { callEnd } = meeting;
  return callEnd ? audioPieces(meeting).filter(({ t0 }) => t0 >= callEnd.atS + AFTER_MARGIN_S) : [];
};

/**
 * Takes a piece that was recorded after the call out of the minutes. Its lines are kept aside; its raised `gen` makes
 * the server's copy follow, also when an older text of it is on its way there.
 */
function stripAfterCall({ server }: MeetingRecord, piece: Segment): void {
  if (piece.lines.length > 0) {
    piece.afterCallLines = [...(piece.afterCallLines ?? []), ...piece.lines];
    if (server?.acked) server.acked = server.acked.filter((seq) => seq !== piece.i);
  }
  piece.lines = [];
  piece.afterCall = true;
  delete piece.serverOwed;
  piece.gen = (piece.gen ?? 0) + 1;
}

/**
 * The call ended at this recorded second: takes all later pieces out of the minutes, and answers how many there were and how
 * many of them had words.
 */
export function markAfterCall(
  meeting: MeetingRecord,
  second: number,
  signal: string,
): { marked: number; withText: number } {
  meeting.callEnd = { atS: second, signal };
  const pieces = piecesAfterCall(meeting);
  const withText = pieces.filter(({ lines }) => lines.length > 0).length;
  for (const piece of pieces) stripAfterCall(meeting, piece);
  return { marked: pieces.length, withText };
}

/** The same for pieces whose words have come since; answers how many there were. */
export function applyAfterCall(meeting: MeetingRecord): number {
  const pieces = piecesAfterCall(meeting).filter(({ lines }) => lines.length > 0);
  for (const piece of pieces) stripAfterCall(meeting, piece);
  return pieces.length;
}
