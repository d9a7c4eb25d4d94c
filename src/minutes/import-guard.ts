import { readdirSync } from "node:fs";
import { dirname, parse, resolve } from "node:path";
import { attempt } from "../base/attempt.ts";
import { isInside } from "../base/is-inside.ts";
import { EDITED } from "../base/keep-theirs.ts";
import { blankMeeting, type MeetingRecord, piecesOf, readMeeting, type Segment } from "../record/index.ts";

/**
 * What could name a place on this computer, belongs to the computer or the run that wrote the document, or names the account's
 * copy: a record that names one renames and deletes it there, so a document could reach any meeting whose id its sender knows.
 * Links to earlier meetings go, too: an id is the minute of the start, and here another meeting may have begun in it.
 */
const LOCAL_FIELDS = [
  "vaultNote",
  "exportDir",
  "liveDir",
  "audio",
  "brainNote",
  "dir",
  "owNoteId",
  "owNotePieces",
  "dropped",
  "exportDue",
  "written",
  "arrivedAt",
  "server",
  "finishRetry",
  "remote",
  "fromServer",
  "live5",
  "linkAsk",
  "memoryLinks",
  // Nobody records this meeting here.
  "silence",
  "audioStopped",
];
const LOCAL_PIECE_FIELDS = ["wav", "path"];

/**
 * The meeting of a document, which may come from a mail or a download, as a record of this computer. Nothing is shortened:
 * whatever the store wrote must come back whole. Without an id of its own the store refuses it.
 */
export function importable(given: Record<string, unknown>): MeetingRecord {
  const own = { ...given };
  for (const field of LOCAL_FIELDS) delete own[field];
  const meeting = readMeeting(own) ?? blankMeeting("");
  delete meeting.followup?.held;
  return {
    ...meeting,
    status: given.status === "done" ? "done" : "interrupted",
    segments: placed(piecesOf(meeting)),
    context: meeting.context ?? null,
  };
}

/** More pieces than a week of talk has: a made-up number must not make a list of millions. */
const MOST_PIECES = 50_000;

/** Each piece in the place of its own number, by which the account's server knows it; in a row where that can't be. */
function placed(pieces: Segment[]): MeetingRecord["segments"] {
  const isNumbered = pieces.every(
    ({ i }, n) => Number.isInteger(i) && i > (pieces[n - 1]?.i ?? -1) && i < MOST_PIECES,
  );
  const segments: MeetingRecord["segments"] = [];
  for (const [n, piece] of pieces.entries()) {
    const i = isNumbered ? piece.i : n;
    while (segments.length < i) segments.push(null);
    for (const field of LOCAL_PIECE_FIELDS) Reflect.deleteProperty(piece, field);
    segments.push({ ...piece, i, file: null });
  }
  return segments;
}

/** What the store itself puts into a meeting folder, and what people and their systems leave there. */
const OWN_FILES = /^(?:Minutes\.md|Transcript\.md|Audio\.m4a|.+\.meeting|Notes\.md|\.DS_Store|desktop\.ini)$/;

/** The same for what a person has made of one of them. */
function isOwnFile(file: string): boolean {
  const { name, ext } = parse(file);
  const original = name.replace(/ \([^()]*\)$/, "");
  return OWN_FILES.test(file) || (OWN_FILES.test(original + ext) && EDITED.test(name.slice(original.length)));
}

/**
 * The folder in which a document lies, when it is that meeting's own. A renamed meeting moves its folder and a
 * deleted one sends it to the Trash: Downloads must never be taken for one.
 */
export function exportDirOf(path: string, base: string): string | null {
  const folder = dirname(resolve(path));
  const names = attempt(() => readdirSync(folder)) ?? [];
  // Among several documents nobody can tell whose minutes these are.
  const isOne =
    names.includes("Minutes.md") && names.filter((name) => name.endsWith(".meeting")).length === 1;
  return isOne && ((base && isInside(base, folder)) || names.every(isOwnFile)) ? folder : null;
}
