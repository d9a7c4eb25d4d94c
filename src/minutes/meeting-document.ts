import { existsSync, mkdirSync, readFileSync, renameSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import { atomicWrite } from "../base/atomic-write.ts";
import { isRecord } from "../base/is-record.ts";
import { type MeetingRecord, piecesOf } from "../record/index.ts";
import { documentsBeside, isTooLarge } from "./documents.ts";
import { exportDirOf, importable } from "./import-guard.ts";
import { sanitize } from "./layout.ts";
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

/**
 * Replaces the meeting's document in its export folder, whatever title it had; another meeting's beside it stays. Answers
 * further ones of this meeting, which a service has kept where two computers had written at once: nobody needs them now.
 */
export function writeDoc(meeting: MeetingRecord): string[] {
  const folder = meeting.exportDir;
  if (!folder || !existsSync(folder)) return [];
  const { own, others } = documentsBeside(folder, meeting);
  const name = join(folder, sanitize(meeting.title));
  let path = `${name}.meeting`;
  for (let n = 2; others.some(({ file }) => file === path); n++) path = `${name} (${n}).meeting`;

  // The old document goes only when the new one is written: a disk may be full, and another computer's words lie nowhere else.
  // It takes the new name first, since many file systems take two titles that differ in their capitals for one file.
  const old = own.find(({ file }) => file === path) ?? own[0];
  if (old) renameSync(old.file, path);
  atomicWrite(path, JSON.stringify(docOf(meeting)));
  return own.filter((one) => one !== old).map(({ file }) => file);
}

/** Opens a document. Throws an error that says why it was refused, and then nothing has changed. */
export function importFile(
  store: Pick<MinutesStore, "dir" | "load" | "isDamaged" | "saveQuietly" | "saveWithFiles" | "exportRoot">,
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
      store.saveQuietly(stored);
    }
    if (takeWords(stored, given, dirname(path))) store.saveWithFiles(stored);
    return stored;
  }

  const audio = soundIn(dirname(resolve(path)));
  const meeting: MeetingRecord = {
    ...given,
    id,
    ...(folder ? { exportDir: folder } : {}),
    ...(audio ? { audio } : {}),
  };
  mkdirSync(store.dir(id), { recursive: true });
  const damaged = join(store.dir(id), "meeting.json");
  if (existsSync(damaged)) renameSync(damaged, join(store.dir(id), "meeting.damaged.json"));
  store.saveQuietly(meeting);
  return meeting;
}

/**
 * The stored meeting that a document is of, else the id for a new one. An id is only the minute of the start: at nine
 * o'clock many meetings begin, and a colleague's must not open the person's own.
 */
function placeFor(
  store: Pick<MinutesStore, "dir" | "load" | "isDamaged">,
  given: MeetingRecord,
): { id: string; stored?: MeetingRecord } {
  let { id } = given;
  for (let n = 2; existsSync(join(store.dir(id), "meeting.json")) && !store.isDamaged(id); n++) {
    const stored = store.load(id);
    if (!given.startedAt || given.startedAt === stored.startedAt) return { id, stored };
    id = `${given.id}-${n}`;
  }
  return { id };
}

const refused = () => new Error("not a Quorvel meeting file");

function openedMeeting(document: unknown): MeetingRecord {
  if (!isRecord(document) || !isRecord(document.meeting) || !document.meeting.id) throw refused();
  if (document.format !== "quorvel-meeting" && document.format !== "keloapp-meeting") throw refused();
  const version = Number(document.version ?? 1);
  if (!Number.isInteger(version) || version < 1) throw refused();
  if (version > 2) throw new Error("this meeting was made by a newer Quorvane");
  return importable(document.meeting);
}
