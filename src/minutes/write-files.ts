import { existsSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import { atomicWrite } from "../base/atomic-write.ts";
import { attempt } from "../base/attempt.ts";
import { type MeetingRecord, wordCount } from "../record/index.ts";
import { mayCome } from "./brought-folder.ts";
import { ownDocuments } from "./documents.ts";
import { importable } from "./import-guard.ts";
import { docOf } from "./meeting-document.ts";
import { frontMatter, toMarkdown } from "./minutes-markdown.ts";
import { ourFiles } from "./our-files.ts";
import { transcriptFile } from "./speaker-names.ts";
import type { MinutesStore } from "./store.ts";
import { takeWords } from "./take-words.ts";

const minutesFile = (meeting: MeetingRecord) =>
  frontMatter(meeting) + toMarkdown(meeting, { transcript: false });

/** How the minutes of a running meeting read when they were written last: it has no document yet. */
const liveFile = (store: Pick<MinutesStore, "dir">, { id }: MeetingRecord) =>
  join(store.dir(id), "live-minutes.md");

/**
 * Brings the files of a meeting at rest up to date: the minutes, the transcript, and the document, which holds the whole
 * meeting. What says nothing new stays as it is.
 */
export function writeFiles(
  store: Pick<MinutesStore, "writeDoc" | "bringsFolder" | "dir">,
  folder: string,
  meeting: MeetingRecord,
): void {
  const documents = ownDocuments(folder, meeting).map((document) => document.read());
  for (const document of documents) takeWords(meeting, document, folder);
  // The document tells how the texts read when they were written last, so that what a person has added can keep its place.
  // Where two computers wrote at once, a synced folder holds two documents; writing it anew leaves one.
  const [past, ...more] = documents;
  const live = liveFile(store, meeting);
  const minutes = {
    name: "Minutes.md",
    text: minutesFile(meeting),
    before: () => attempt(() => readFileSync(live, "utf8")) ?? (past && minutesFile(past)),
  };
  const transcript = {
    name: "Transcript.md",
    text: transcriptFile(meeting),
    before: () => past && transcriptFile(past),
  };
  // The account's copies come without words, which may be on their way here from the computer that recorded them.
  const hasWords = wordCount(meeting) > 0;
  const isAwaited = !hasWords && (meeting.fromServer || existsSync(join(folder, "Transcript.md")));
  const files = ourFiles(folder, meeting);
  const due = files.due(isAwaited ? [minutes] : [minutes, transcript]);
  attempt(() => rmSync(live, { force: true }));
  // The account's copy knows less than the document, and is no reason by itself to write that anew.
  const isSame = past && (meeting.fromServer || saysTheSame(past, meeting));
  if (due.length === 0 && isSame && more.length === 0) return;
  files.put(due, () => {
    // A document without words would be in the way of the one that another computer may still bring.
    if (hasWords || !mayCome(store, meeting) || past) store.writeDoc(meeting);
  });
}

/** Writes the minutes of a running meeting as far as they go. A person who writes in them is left alone until its end. */
export function writeLiveMinutes(
  store: Pick<MinutesStore, "saveQuietly" | "dir">,
  folder: string,
  meeting: MeetingRecord,
): void {
  const files = ourFiles(folder, meeting);
  const [change] = files.due([{ name: "Minutes.md", text: minutesFile(meeting) }]);
  if (!change || change.theirs) return;
  files.put([change], () => {
    // Where the store's drive is away, no folder is made in its place.
    if (store.saveQuietly(meeting)) attempt(() => atomicWrite(liveFile(store, meeting), change.text));
  });
}

/**
 * Whether a person has written in the minutes of a meeting that has no document yet. Minutes without digests come from an
 * older version, and nobody can tell.
 */
export const isEdited = (folder: string, meeting: MeetingRecord): boolean =>
  meeting.written !== undefined &&
  existsSync(join(folder, "Minutes.md")) &&
  !ourFiles(folder, meeting).isOurs("Minutes.md");

function saysTheSame(documented: MeetingRecord, meeting: MeetingRecord): boolean {
  const now = JSON.parse(JSON.stringify(docOf(meeting).meeting));
  return isDeepStrictEqual(importable(now), documented);
}
