import { existsSync, rmSync } from "node:fs";
import { join } from "node:path";
import { atomicWrite } from "../base/atomic-write.ts";
import { attempt } from "../base/attempt.ts";
import { lineOf } from "../base/model-text.ts";
import { type MeetingRecord, mmss, piecesOf } from "../record/index.ts";
import { labelOf } from "../words/speakers.ts";
import { gapLine, transcriptMd } from "./minutes-markdown.ts";

/** The server's own transcript with its speakers, once it has told the voices apart. */
export function serverLines({ speakers }: Pick<MeetingRecord, "speakers">): MeetingRecord["segments"] | null {
  const transcript = speakers?.state === "done" ? speakers.transcript : undefined;
  return Array.isArray(transcript) && transcript.some((piece) => piece?.lines?.length) ? transcript : null;
}

/** Whether anything is known of who said what. */
function labelled(meeting: MeetingRecord): boolean {
  const roster = meeting.speakers?.list;
  if (!Array.isArray(roster) || roster.length === 0) return false;
  return (
    serverLines(meeting) !== null ||
    piecesOf(meeting).some((piece) => (piece.lines ?? []).some((line) => line.sp))
  );
}

/** Transcript.md with a name before each line. It leaves the application, so no name in it is a mere guess. */
export function transcriptFile(meeting: MeetingRecord): string {
  const lang = meeting.lang === "ar" ? "ar" : "en";
  const nameOf = (key: string | undefined) => {
    // Nothing in a name may change the Markdown around it.
    const name = labelOf(meeting.speakers?.list, key, lang, { share: true }).replace(/[*_`[\]]/g, "");
    return name && `**${name}:** `;
  };
  const lines = piecesOf({ segments: serverLines(meeting) ?? meeting.segments }).flatMap((piece) =>
    piece.pause
      ? [gapLine(piece, lang)]
      : (piece.lines ?? []).map((line) => `- **${mmss(line.t)}** ${nameOf(line.sp)}${lineOf(line.text)}`),
  );
  return transcriptMd(meeting, lines);
}

type Folders = { dir(id: string): string };

/** What the speakers add to operations of the store. None of it may make the operation itself fail. */
export const speakerNames = {
  exportMeeting(_store: Folders, next: (meeting: MeetingRecord) => void, meeting: MeetingRecord): void {
    next(meeting);
    attempt(() => {
      const file = join(meeting.exportDir ?? "", "Transcript.md");
      if (meeting.exportDir && labelled(meeting) && existsSync(file))
        atomicWrite(file, transcriptFile(meeting));
    });
  },
  dropSilently(store: Folders, next: (meeting: MeetingRecord) => void, meeting: MeetingRecord): void {
    // The whole recording exists only for telling the speakers apart, which a dropped meeting never gets to.
    for (const name of ["recording.aac", "recording.m4a"])
      attempt(() => rmSync(join(store.dir(meeting.id), name), { force: true }));
    next(meeting);
  },
};
