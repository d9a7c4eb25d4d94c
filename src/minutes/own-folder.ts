import { closeSync, existsSync, openSync, readdirSync, readSync, rmSync, statSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { attempt } from "../base/attempt.ts";
import { isRecord } from "../base/is-record.ts";
import { readJson } from "../base/read-json.ts";
import type { MeetingRecord } from "../record/index.ts";
import { folderFor } from "./layout.ts";

/**
 * A meetings folder may be shared with colleagues, and people rename and copy what lies in it. Which meeting a folder
 * holds is told by the document in it, never by its name. An id is only the minute in which a meeting began: together
 * with the exact start it names one meeting, or somebody's copy of it.
 */
export type Named = Pick<MeetingRecord, "id"> &
  Partial<Pick<MeetingRecord, "startedAt" | "exportDir" | "copy">>;

export function documentsIn(folder: string): string[] {
  const names = attempt(() => readdirSync(folder)) ?? [];
  return names.filter((name) => name.endsWith(".meeting"));
}

export type OwnDocument = { file: string; meeting: Record<string, unknown>; written?: unknown };

/** No meeting gets there, not even one of a day and a night. A larger file would take minutes to read. */
const MOST_BYTES = 20 * 1024 * 1024;

export const isTooLarge = (file: string): boolean =>
  (statSync(file, { throwIfNoEntry: false })?.size ?? 0) > MOST_BYTES;

function documentAt(file: string): OwnDocument | undefined {
  const document = isTooLarge(file) ? undefined : readJson(file);
  return isRecord(document) && isRecord(document.meeting)
    ? { file, meeting: document.meeting, written: document.written }
    : undefined;
}

const isOf = ({ meeting: one }: OwnDocument, { id, startedAt, copy }: Named) =>
  one.id === id && (one.startedAt ?? 0) === (startedAt ?? 0) && one.copy === copy;

/** Undefined for a file that nobody can read: it speaks for no meeting. */
export function isDocumentOf(file: string, meeting: Named): boolean | undefined {
  const document = documentAt(file);
  return document && isOf(document, meeting);
}

/** The meeting's own documents in a folder: one, unless a synced folder holds what two computers wrote at once. */
export const ownDocuments = (folder: string, meeting: Named): OwnDocument[] =>
  documentsBeside(folder, meeting).own;

export const ownDocument = (folder: string, meeting: Named): OwnDocument | undefined =>
  ownDocuments(folder, meeting)[0];

/** The documents in a folder: the meeting's own, and those that are of another one. */
export function documentsBeside(
  folder: string,
  meeting: Named,
): { own: OwnDocument[]; others: OwnDocument[] } {
  const found = documentsIn(folder).flatMap((name) => documentAt(join(folder, name)) ?? []);
  const own = found.filter((document) => isOf(document, meeting));
  return { own, others: found.filter((document) => !own.includes(document)) };
}

/** "free": no meeting's files lie there, as far as anybody can tell. */
export function holderOf(folder: string, meeting: Named): "own" | "other" | "free" {
  const answers = documentsIn(folder).map((name) => isDocumentOf(join(folder, name), meeting));
  return answers.includes(true) ? "own" : answers.includes(false) ? "other" : "free";
}

/** The meeting's document in one of the folders of a day. */
export function documentBelow(day: string, meeting: Named): OwnDocument | undefined {
  for (const entry of attempt(() => readdirSync(day, { withFileTypes: true })) ?? []) {
    // A link leads to a place of the person's own.
    if (!entry.isDirectory()) continue;
    const folder = join(day, entry.name);
    const mayHold = documentsIn(folder).some((file) => mayBeOf(join(folder, file), meeting));
    const document = mayHold && ownDocument(folder, meeting);
    if (document) return document;
  }
  return undefined;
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

/**
 * Whether the application has moved a document there. It names a folder after its meeting: in any other, somebody has laid
 * the document, or a copy.
 */
function isRenamed({ file, meeting }: OwnDocument): boolean {
  const name = basename(dirname(file)).replace(/ \(\d+\)$/, "");
  return name.endsWith(basename(folderFor("", meeting as MeetingRecord, true)));
}

/**
 * Where the meeting's files lie: in the folder with its document, also after somebody has renamed that, or another computer of
 * the account has moved it and something is left behind. One without a document is the meeting's as long as there is no other.
 */
export function ownFolder(meeting: Named): string | undefined {
  const { exportDir } = meeting;
  if (!exportDir) return undefined;
  if (ownDocument(exportDir, meeting)) return exportDir;
  const isThere = existsSync(exportDir);
  const moved = documentBelow(dirname(exportDir), meeting);
  if (moved && (!isThere || isRenamed(moved))) return dirname(moved.file);
  return isThere && holderOf(exportDir, meeting) === "free" ? exportDir : undefined;
}

const UNFINISHED = /^(?:Index\.md|Minutes\.md|Transcript\.md|Audio\.m4a|.+\.meeting)\.\d+\.tmp$/;

/** Removes what a run that ended while it wrote one of our files has left beside them. */
export function tidyUnfinished(folder: string): void {
  for (const name of attempt(() => readdirSync(folder)) ?? [])
    if (UNFINISHED.test(name)) rmSync(join(folder, name), { force: true });
}
