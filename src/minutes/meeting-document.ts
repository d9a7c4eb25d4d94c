import { existsSync, mkdirSync, readFileSync, renameSync } from "node:fs";
import { basename, dirname, join, resolve } from "node:path";
import { isDeepStrictEqual } from "node:util";
import { atomicWrite } from "../base/atomic-write.ts";
import { isRecord } from "../base/is-record.ts";
import { maybeSecondOf, withoutConflict } from "../base/second-file.ts";
import { type MeetingRecord, piecesOf } from "../record/index.ts";
import { exportDirOf, importable } from "./import-guard.ts";
import { sanitize } from "./layout.ts";
import { isDocumentOf, isTooLarge, type OwnDocument, ownDocument, ownDocuments } from "./own-folder.ts";
import type { MinutesStore } from "./store.ts";
import { soundIn, takeWords } from "./take-words.ts";

/** A whole meeting as one file, to keep, to mail, and to open again on any computer. */
export type MeetingDocument = {
  format: "quorvel-meeting";
  version: 2;
  /** How the files beside it were written last; see `MeetingRecord`. */
  written?: MeetingRecord["written"];
  meeting: Record<string, unknown>;
};

/**
 * What only this computer knows of its own files, and of earlier meetings: their titles, and quotes that nobody has let
 * onto the card.
 */
const OWN_FIELDS = [
  "exportDir",
  "liveDir",
  "exportDue",
  "written",
  "arrivedAt",
  "vaultNote",
  "live5",
  "linkAsk",
];

export function docOf(record: MeetingRecord): MeetingDocument {
  const meeting = { ...record };
  if (meeting.followup) {
    const { held: _held, ...card } = meeting.followup;
    meeting.followup = card;
  }
  for (const field of OWN_FIELDS) Reflect.deleteProperty(meeting, field);
  return {
    format: "quorvel-meeting",
    version: 2,
    ...(record.written && { written: record.written }),
    meeting: {
      ...meeting,
      audio: meeting.audio ? "Audio.m4a" : null,
      segments: piecesOf(meeting).map(({ i, t0, dur, lang, status, lines, pause }) => ({
        i,
        t0,
        dur,
        lang,
        status,
        lines,
        pause,
      })),
    },
  };
}

/** The documents that nobody needs: a service has kept them beside the meeting's own, and their words are in that one. */
export function conflictCopies(documents: OwnDocument[]): OwnDocument[] {
  const nameOf = ({ file }: OwnDocument) => basename(file, ".meeting");
  return documents.filter((one) => {
    const name = nameOf(one);
    const isSecondOf = (first: OwnDocument) =>
      maybeSecondOf(nameOf(first), name) &&
      ["segments", "summary"].every((field) => isDeepStrictEqual(first.meeting[field], one.meeting[field]));
    return withoutConflict(name) !== name || documents.some(isSecondOf);
  });
}

/**
 * Replaces the meeting's document in its export folder, whatever title it had. Another's beside it stays, and so does an
 * earlier version that somebody has laid there. Answers the conflict copies, which nobody needs any more.
 */
export function writeDoc(meeting: MeetingRecord): string[] {
  const folder = meeting.exportDir;
  if (!folder || !existsSync(folder)) return [];
  const own = ownDocuments(folder, meeting);
  let name = sanitize(meeting.title);
  for (let n = 2; isDocumentOf(join(folder, `${name}.meeting`), meeting) === false; n++)
    name = `${sanitize(meeting.title)} (${n})`;
  const path = join(folder, `${name}.meeting`);

  // A full disk must not cost the old one: another computer's words may lie nowhere else. It takes the new name first,
  // since many file systems take two titles that differ in their capitals for one file.
  const plain = (file: string) => basename(file).normalize().toLowerCase();
  const copies = conflictCopies(own);
  const versions = own.filter((one) => !copies.includes(one));
  const old =
    own.find(({ file }) => plain(file) === plain(path)) ?? (versions.length === 1 ? versions[0] : undefined);
  if (old) renameSync(old.file, path);
  atomicWrite(path, JSON.stringify(docOf(meeting)));
  return copies.filter((one) => one !== old).map(({ file }) => file);
}

/** The meeting as the document in its folder for people tells it: as it was when that was written. */
export function documentedMeeting(meeting: MeetingRecord): MeetingRecord | undefined {
  const document = ownDocument(meeting.exportDir ?? "", meeting);
  return document && importable(meeting.id, document.meeting);
}

/** Opens a document. Throws an error that says why it was refused, and then nothing has changed. */
export function importFile(
  store: Pick<MinutesStore, "dir" | "load" | "isDamaged" | "save" | "saveWithFiles" | "exportRoot">,
  path: string,
): MeetingRecord {
  if (isTooLarge(path)) throw refused();
  const given = openedMeeting(JSON.parse(readFileSync(path, "utf8")));
  const { id, stored } = placeFor(store, given);
  // The files of a colleague's meeting that began in the same minute as the person's own stay the colleague's.
  const folder = id === given.id ? exportDirOf(path, store.exportRoot()) : null;

  if (stored) {
    if (folder && !(stored.exportDir && existsSync(stored.exportDir))) {
      stored.exportDir = folder;
      store.save(stored, false);
    }
    if (takeWords(stored, given, dirname(path))) store.saveWithFiles(stored);
    return stored;
  }

  const audio = soundIn(dirname(resolve(path)));
  const meeting: MeetingRecord = {
    ...importable(id, given),
    ...(folder ? { exportDir: folder } : {}),
    ...(audio ? { audio } : {}),
  };
  mkdirSync(store.dir(id), { recursive: true });
  const damaged = join(store.dir(id), "meeting.json");
  if (existsSync(damaged)) renameSync(damaged, join(store.dir(id), "meeting.damaged.json"));
  store.save(meeting, false);
  return meeting;
}

/**
 * The stored meeting that a document is of, else the id for a new one. An id is only the minute of the start: at nine
 * o'clock many meetings begin, and a colleague's must not open the person's own.
 */
function placeFor(
  store: Pick<MinutesStore, "dir" | "load" | "isDamaged">,
  { id: given, startedAt }: Record<string, unknown>,
): { id: string; stored?: MeetingRecord } {
  let id = given as string;
  for (let n = 2; existsSync(join(store.dir(id), "meeting.json")) && !store.isDamaged(id); n++) {
    const stored = store.load(id);
    if (typeof startedAt !== "number" || startedAt === stored.startedAt) return { id, stored };
    id = `${given}-${n}`;
  }
  return { id };
}

const refused = () => new Error("not a Quorvel meeting file");

function openedMeeting(document: unknown): Record<string, unknown> {
  if (!isRecord(document) || !isRecord(document.meeting) || !document.meeting.id) throw refused();
  if (document.format !== "quorvel-meeting" && document.format !== "keloapp-meeting") throw refused();
  const version = Number(document.version ?? 1);
  if (!Number.isInteger(version) || version < 1) throw refused();
  if (version > 2) throw new Error("this meeting was made by a newer Quorvane");
  return document.meeting;
}
