import { lineOf } from "../base/model-text.ts";
import { type MeetingRecord, mmss, piecesOf, type SpokenPiece } from "../record/index.ts";
import { labelOf } from "../words/speakers.ts";
import { gapLine, transcriptMd } from "./minutes-markdown.ts";

/** The server's own transcript with its speakers, once it has told the voices apart. */
export function serverPieces({ speakers }: Pick<MeetingRecord, "speakers">): SpokenPiece[] | undefined {
  const pieces = speakers?.state === "done" ? speakers.transcript : undefined;
  return pieces?.some(({ lines }) => lines.length > 0) ? pieces : undefined;
}

/**
 * Transcript.md, each line with the name of its speaker where that is known. It leaves the application, so no name in it is a
 * mere guess.
 */
export function transcriptFile(meeting: MeetingRecord): string {
  const lang = meeting.lang === "ar" ? "ar" : "en";
  const nameOf = (key: string | undefined) => {
    // Nothing in a name may change the Markdown around it.
    const name = labelOf(meeting.speakers?.list, key, lang, { share: true }).replace(/[*_`[\]]/g, "");
    return name && `**${name}:** `;
  };
  const pieces = (meeting.speakers?.list?.length && serverPieces(meeting)) || piecesOf(meeting);
  const lines = pieces.flatMap((piece) =>
    piece.pause
      ? [gapLine(piece, lang)]
      : piece.lines.map((line) => `- **${mmss(line.t)}** ${nameOf(line.sp)}${lineOf(line.text)}`),
  );
  return transcriptMd(meeting, lines);
}
