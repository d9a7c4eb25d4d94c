import type { MeetingRecord, SpokenPiece, TranscriptLine } from "../../record/index.ts";
import type { TranscriptGroup } from "../api/meeting-shapes.ts";
import { seqOf } from "./segment-body.ts";

/** More lines than any meeting has. */
const MAX_SERVER_LINES = 6000;

/** The transcript as the server labelled it, as pieces; undefined when nobody says anything in it. */
function serverTranscriptOf(groups: readonly TranscriptGroup[]): SpokenPiece[] | undefined {
  let left = MAX_SERVER_LINES;
  const pieces = groups.flatMap(({ t0, pause, lines: all }): SpokenPiece[] => {
    if (pause) return [{ t0, lines: [], pause }];
    const lines = all.slice(0, left);
    left -= lines.length;
    return lines.length > 0 ? [{ t0, lines }] : [];
  });
  return left < MAX_SERVER_LINES ? pieces : undefined;
}

/** Says for each line of the record who spoke it, as far as the server knows. */
export function applyLineSpeakers(
  record: Pick<MeetingRecord, "segments">,
  groups: readonly TranscriptGroup[],
): void {
  const bySeq = new Map(groups.map(({ seq, lines }) => [seq, lines]));
  for (const [position, piece] of record.segments.entries()) {
    if (!piece) continue;
    const theirs = bySeq.get(seqOf(piece, position)) ?? [];
    for (const [i, line] of piece.lines.entries()) {
      const same = theirs.length === piece.lines.length ? theirs[i] : nearest(theirs, line.t);
      delete line.sp;
      if (same?.sp) line.sp = same.sp;
    }
  }
}

/** Keeps the server's transcript once its speakers are final: its pieces no longer match the record's own. */
export function applyServerTranscript(
  record: Pick<MeetingRecord, "speakers">,
  groups: readonly TranscriptGroup[],
): void {
  if (record.speakers?.state !== "done") return;
  const { transcript: _, ...speakers } = record.speakers;
  const transcript = serverTranscriptOf(groups);
  record.speakers = { ...speakers, ...(transcript && { transcript }) };
}

function nearest(lines: readonly TranscriptLine[], t: number): TranscriptLine | undefined {
  const distance = (line: TranscriptLine) => Math.abs(line.t - t);
  return lines.reduce<TranscriptLine | undefined>(
    (best, line) => (best && distance(best) <= distance(line) ? best : line),
    undefined,
  );
}
