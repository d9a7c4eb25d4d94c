import { closeSync, existsSync, openSync, readdirSync, readSync, statSync } from "node:fs";
import { dirname, join } from "node:path";
import { attempt } from "../base/attempt.ts";
import { isRecord } from "../base/is-record.ts";
import { readJson } from "../base/read-json.ts";
import { listOf, readAs, string, tableOf } from "../base/shapes.ts";
import type { MeetingRecord } from "../record/index.ts";
import { importable } from "./import-guard.ts";

/**
 * A meetings folder may be shared with colleagues, and people rename and copy what lies in it. Which meeting a folder
 * holds is told by the document in it, never by its name. An id is only the minute in which a meeting began: together
 * with the exact start it names one meeting, or somebody's copy of it.
 */
export type Named = Pick<MeetingRecord, "id"> &
  Partial<Pick<MeetingRecord, "startedAt" | "exportDir" | "copy">>;

type StoredDocument = {
  file: string;
  /** How the files beside it were written last; see `MeetingRecord`. */
  written: MeetingRecord["written"];
  /** The meeting as it was when the document was written. */
  read(): MeetingRecord;
};

export function documentsIn(folder: string): string[] {
  const names = attempt(() => readdirSync(folder)) ?? [];
  return names.filter((name) => name.endsWith(".meeting"));
}

const DIGESTS = tableOf(listOf(string));

/** The documents in a folder: the meeting's own, and those of other meetings. */
export function documentsBeside(
  folder: string,
  { id, startedAt = 0, copy }: Named,
): { own: StoredDocument[]; others: StoredDocument[] } {
  const own: StoredDocument[] = [];
  const others: StoredDocument[] = [];
  for (const name of documentsIn(folder)) {
    const file = join(folder, name);
    const document = isTooLarge(file) ? undefined : readJson(file);
    // A file that nobody can read speaks for no meeting.
    if (!isRecord(document) || !isRecord(document.meeting)) continue;
    const { meeting, written } = document;
    const isOwn = meeting.id === id && (meeting.startedAt ?? 0) === startedAt && meeting.copy === copy;
    (isOwn ? own : others).push({ file, written: readAs(written, DIGESTS), read: () => importable(meeting) });
  }
  return { own, others };
}

/** The meeting's own documents in a folder: one, unless a synced folder holds what two computers wrote at once. */
export const ownDocuments = (folder: string, meeting: Named): StoredDocument[] =>
  documentsBeside(folder, meeting).own;

/** Only another meeting's document lies there, so the folder is that one's. */
export function isOthers(folder: string, meeting: Named): boolean {
  const { own, others } = documentsBeside(folder, meeting);
  return own.length === 0 && others.length > 0;
}

/** No meeting gets there, not even one of a day and a night. A larger file would take minutes to read. */
const MOST_BYTES = 20 * 1024 * 1024;

export const isTooLarge = (file: string): boolean =>
  (statSync(file, { throwIfNoEntry: false })?.size ?? 0) > MOST_BYTES;

/**
 * Where a meeting's files lie: in the folder with its document, also after somebody has renamed that, here or on another
 * computer. Without a document it is the folder that the record names.
 */
export function folderOf(meeting: Named): string | undefined {
  const { exportDir } = meeting;
  if (!exportDir) return undefined;
  if (ownDocuments(exportDir, meeting).length > 0) return exportDir;
  const named = existsSync(exportDir) && !isOthers(exportDir, meeting) ? exportDir : undefined;
  return folderBelow(dirname(exportDir), meeting) ?? named;
}

/** The folder with the meeting's document among those of a day. */
export function folderBelow(day: string, meeting: Named): string | undefined {
  // A link leads to a place of the person's own.
  const entries = attempt(() => readdirSync(day, { withFileTypes: true })) ?? [];
  return entries
    .filter((entry) => entry.isDirectory())
    .map(({ name }) => join(day, name))
    .find(
      (folder) =>
        documentsIn(folder).some((name) => mayBeOf(join(folder, name), meeting)) &&
        ownDocuments(folder, meeting).length > 0,
    );
}

/** A document begins with its meeting's id: to read each one whole would take too long. */
function mayBeOf(file: string, { id }: Named): boolean {
  const head = attempt(() => {
    const bytes = Buffer.alloc(1024);
    const handle = openSync(file, "r");
    try {
      return bytes.toString("utf8", 0, readSync(handle, bytes, 0, bytes.length, 0));
    } finally {
      closeSync(handle);
    }
  });
  const first = head?.match(/"meeting":\{"id":"([^"\\]*)"/)?.[1];
  return first === undefined || first === id;
}
