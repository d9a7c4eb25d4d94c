import { existsSync, readdirSync, rmSync, statSync } from "node:fs";
import { dirname, join } from "node:path";
import { attempt } from "../base/attempt.ts";
import { isRecord } from "../base/is-record.ts";
import { readJson } from "../base/read-json.ts";
import type { MeetingRecord } from "../record/index.ts";

/**
 * A meetings folder may be shared with colleagues, and people rename and copy what lies in it. Which meeting a folder
 * holds is told by the document in it, never by its name. An id is only the minute in which a meeting began: together
 * with the exact start it names one meeting.
 */
export type Named = Pick<MeetingRecord, "id"> & Partial<Pick<MeetingRecord, "startedAt" | "exportDir">>;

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

const isOf = ({ meeting: one }: OwnDocument, { id, startedAt }: Named) =>
  one.id === id && (one.startedAt ?? 0) === (startedAt ?? 0);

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

/** Where the meeting's files lie, also after somebody has renamed their folder. */
export function ownFolder(meeting: Named): string | undefined {
  const { exportDir } = meeting;
  if (!exportDir) return undefined;
  if (existsSync(exportDir)) return holderOf(exportDir, meeting) === "other" ? undefined : exportDir;
  const beside = dirname(exportDir);
  const folders = attempt(() => readdirSync(beside, { withFileTypes: true })) ?? [];
  return folders
    .filter((entry) => entry.isDirectory())
    .map(({ name }) => join(beside, name))
    .find((folder) => holderOf(folder, meeting) === "own");
}

const UNFINISHED = /^(?:Index\.md|Minutes\.md|Transcript\.md|Audio\.m4a|.+\.meeting)\.\d+\.tmp$/;

/** Removes what a run that ended while it wrote one of our files has left beside them. */
export function tidyUnfinished(folder: string): void {
  for (const name of attempt(() => readdirSync(folder)) ?? [])
    if (UNFINISHED.test(name)) rmSync(join(folder, name), { force: true });
}
