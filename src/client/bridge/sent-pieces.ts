import type { MeetingRecord, Segment } from "../../record/index.ts";
import { seqOf } from "../records/segment-body.ts";

type NumberedPiece = { piece: Segment; seq: number };

/** The pieces that have their text, or will have none, by their number on the server. */
export function finishedPieces({ segments }: Pick<MeetingRecord, "segments">): NumberedPiece[] {
  return segments
    .flatMap((piece, position) =>
      piece && (piece.status === "done" || piece.status === "error")
        ? [{ piece, seq: seqOf(piece, position) }]
        : [],
    )
    .sort((a, b) => a.seq - b.seq);
}

/** What the server still has to get. A piece that went without text goes again when it could be read after all. */
export function unsentPieces(record: MeetingRecord): NumberedPiece[] {
  const acked = new Set(record.server?.acked);
  const unread = new Set(record.server?.unread);
  return finishedPieces(record).filter(
    ({ piece, seq }) => !acked.has(seq) || (unread.has(seq) && piece.status === "done"),
  );
}

/** The server has this piece as it stands now. `isUnread`: nobody could read its sound, so it went without text. */
export function markAcked(record: MeetingRecord, seq: number, { isUnread = false } = {}): void {
  const { acked = [], unread = [], ...link } = record.server ?? {};
  const others = unread.filter((one) => one !== seq);
  const nowUnread = isUnread ? [...others, seq] : others;
  record.server = {
    ...link,
    acked: acked.includes(seq) ? acked : [...acked, seq],
    ...(nowUnread.length > 0 && { unread: nowUnread }),
  };
}

/**
 * The server may no longer keep what was said in a meeting that is held back: should it go there again, all of it must.
 */
export function forgetSent(record: MeetingRecord): void {
  if (!record.server?.acked?.length) return;
  const { unread: _, ...link } = record.server;
  record.server = { ...link, acked: [] };
}

/** Recorded seconds, as the server takes them. */
export function elapsedOf({ elapsed }: Pick<MeetingRecord, "elapsed">): number {
  return Math.round(elapsed);
}
