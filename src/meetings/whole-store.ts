import { existsSync } from "node:fs";
import { attempt } from "../base/attempt.ts";
import { inSteps } from "../base/steps.ts";
import { deferRebuilds, documentsIn, folderOf, isRecordedHere } from "../minutes/index.ts";
import { audioPieces, isAtWork, type MeetingListRow } from "../record/index.ts";
import { dropEmpty } from "./discarded.ts";
import { meetingsWhere } from "./meeting-list.ts";
import type { Meetings } from "./meetings.ts";
import { bringFiles, isAtRest } from "./save-with-files.ts";
import { takeUpSound } from "./sound-on-disk.ts";
import { closeCard } from "./write-minutes.ts";

type Row = Readonly<MeetingListRow>;

/** At launch: the application had stopped while it was busy with these meetings. */
export function markInterrupted(store: Meetings): void {
  for (const meeting of meetingsWhere(store, ({ status }) => isAtWork(status))) {
    const hadMinutes = meeting.status !== "recording" && meeting.summary;
    // The minutes were being written anew, and the old ones stand until there are others.
    meeting.status = hadMinutes ? "done" : "interrupted";
    if (!hadMinutes) attempt(() => takeUpSound(store, meeting));
    // Pieces were being read once more, which only the person asks for again.
    else for (const piece of audioPieces(meeting)) if (piece.status !== "done") piece.status = "error";
    // A pause ended with the recording.
    delete meeting.paused;
    delete meeting.resuming;
    closeCard(meeting);
    // If the account has a copy, an empty recording goes later, once the account is there to delete that, too.
    const hasCopy = meeting.server?.id ?? meeting.server?.pendingId;
    if (!hasCopy && attempt(() => dropEmpty(store, meeting))) continue;
    store.saveQuietly(meeting);
  }
}

/** The live minutes of an interrupted meeting are written again, so that they no longer read as live. */
export function tidyInterrupted(store: Meetings): void {
  for (const meeting of meetingsWhere(
    store,
    ({ status, exportDue }) => status === "interrupted" && exportDue,
  ))
    store.writeLive(meeting);
}

/** Finishes what an earlier run began in the folders for people: files that are older than their record, and documents. */
export async function ensureDocs(store: Meetings): Promise<void> {
  const base = store.exportRoot();
  if (!base) return;
  store.exportBases.use(base);
  const isDue = (row: Row) => isAtRest(row) && row.exportDue;
  await inSteps(store.list().filter(isDue), ({ id }) => {
    const meeting = store.load(id);
    // The person may have asked for new minutes meanwhile. Nobody is told of minutes that may be old.
    if (!isDue(meeting)) return;
    bringFiles(store, meeting);
    store.emit("update", meeting);
  });
  await inSteps(store.list(), ({ id, status, exportDir }) => {
    if (status !== "done" || !exportDir || !existsSync(exportDir) || documentsIn(exportDir).length > 0)
      return;
    const meeting = store.load(id);
    // A meeting with a list of its files had a document: another computer has deleted the meeting, or has just moved its folder.
    if (meeting.written || !isRecordedHere(store, id)) return;
    store.writeDoc(meeting);
    store.options.log({ ev: "meeting-doc-added", id });
  });
}

/** Takes the folders of all finished meetings to another base, which the person has chosen. */
export async function reexportAll(store: Meetings): Promise<void> {
  const base = store.exportRoot();
  if (!base) return;
  store.exportBases.use(base);
  const goOn = deferRebuilds(store);
  const rows = store.list().filter(({ status, exportDir }) => status === "done" && exportDir);
  await inSteps(rows, (row) => {
    // Another computer has deleted the meeting, and its files in the folder that both share.
    if (row.server?.status === "deleted" && !folderOf(row)) return;
    bringFiles(store, Object.assign(store.load(row.id), { exportDue: true as const }));
  });
  await goOn();
}
