import { existsSync } from "node:fs";
import { dirname } from "node:path";
import { attempt } from "../../base/attempt.ts";
import { breathe } from "../../base/breathe.ts";
import type { Meetings } from "../../meetings/index.ts";
import { awaitsFolder, documentsIn, joinFolder, ownDocuments } from "../../minutes/index.ts";
import { isOpen, type MeetingListRow, type MeetingRecord } from "../../record/index.ts";
import { persistQuietly } from "./quiet.ts";

/** So long the folder of a meeting that another computer recorded may be on its way here. */
const DAY_MS = 24 * 60 * 60_000;

/**
 * Finds the folders of documents that the account's other computers have written. Whatever syncs them, such as a shared
 * drive, says nothing to the account: each look follows what has come, moved or gone since, and writes the folders that no
 * other computer has brought.
 */
export async function followFolders(store: Meetings): Promise<void> {
  const base = store.exportRoot();
  // Its drive is away. A computer that has recorded nothing yet has no such folder, and needs one.
  if (!base || !existsSync(dirname(base))) return;
  for (const row of store.list()) {
    if (row.status !== "done" || !row.server || isSettled(row)) continue;
    await breathe();
    const record = attempt(() => store.load(row.id));
    if (record && !isOpen(record)) followFolder(store, record);
  }
}

/** The meeting's folder is here, with its one document and all that was said. */
const isSettled = ({ exportDir, awaitsWords }: MeetingListRow): boolean =>
  exportDir !== undefined && !awaitsWords && documentsIn(exportDir).length === 1;

function followFolder(store: Meetings, record: MeetingRecord): void {
  if (!record.fromServer) {
    // A service keeps both where two computers have written at once: the one that recorded the meeting makes them one.
    if (ownDocuments(record.exportDir ?? "", record).length > 1) persistQuietly(store, record);
    return;
  }
  if (store.options.clock.now() - (record.arrivedAt ?? 0) >= DAY_MS) delete record.arrivedAt;
  // What another device has deleted is written no more. What lies here already is for the owner to remove.
  const isDue = record.server?.status !== "deleted" && !record.exportDir && !awaitsFolder(store, record);
  if (joinFolder(store, record) || isDue) persistQuietly(store, record);
}
