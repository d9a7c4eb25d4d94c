import { existsSync } from "node:fs";
import { dirname } from "node:path";
import { attempt } from "../../base/attempt.ts";
import { breathe } from "../../base/breathe.ts";
import type { Meetings } from "../../meetings/index.ts";
import { awaitsFolder, documentsIn, joinFolder, ownDocuments } from "../../minutes/index.ts";
import { isOpen, type MeetingListRow } from "../../record/index.ts";
import { persistQuietly } from "./quiet.ts";

const HOUR_MS = 60 * 60_000;
const DAY_MS = 24 * HOUR_MS;
/** A new computer gets the files of years from the service that syncs them. */
const FOLDER_COMES_HOURS = 24;

/**
 * What other computers recorded comes with whatever syncs their folders, which the account doesn't hear of. Each look
 * follows what has come, moved or gone since, and writes the folders that nobody has brought.
 */
export function createFolderLook(store: Meetings) {
  /** When all copies were last looked at. */
  let followedAt = Number.NEGATIVE_INFINITY;
  /** By the time awake, when the running hour began. */
  let hourBegan: number | undefined;

  /** Asleep or without a network, neither this computer nor the service gets on: a weekend is no time for a folder to come. */
  function withThisHour(hours: number[], { options: { clock } }: Meetings): number[] {
    hourBegan ??= clock.awake();
    if (clock.awake() - hourBegan < HOUR_MS) return hours;
    hourBegan = clock.awake();
    return [...hours, clock.now()].slice(-FOLDER_COMES_HOURS);
  }

  /** The account was reached just now. Takes and answers when the last hours ended in which folders could come. */
  return async (before: number[] = []): Promise<number[]> => {
    const base = store.exportRoot();
    // Its drive is away. A computer that has recorded nothing yet has no such folder, and needs one.
    if (!base || !existsSync(dirname(base))) return before;
    const hours = withThisHour(before, store);
    const [first = 0] = hours.length === FOLDER_COMES_HOURS ? hours : [];
    const now = store.options.clock.now();
    // Some copies never get words: of years of them only the last are looked at each time.
    const isWhole = now - followedAt >= DAY_MS;
    if (isWhole) followedAt = now;
    const since = isWhole ? 0 : now - 7 * DAY_MS;
    const isLate = ({ exportDir, awaitsWords, startedAt = 0 }: MeetingListRow) =>
      !exportDir ||
      !existsSync(exportDir) ||
      // Its document may lie in another folder by now, or beside a second one.
      (startedAt > since && (awaitsWords || documentsIn(exportDir).length !== 1));
    for (const row of store.list()) {
      if (row.status !== "done" || !row.server || !isLate(row)) continue;
      await breathe();
      const record = attempt(() => store.load(row.id));
      if (!record || isOpen(record)) continue;
      if (!record.fromServer) {
        // A service keeps both where two computers have written at once: the one that recorded the meeting makes them one.
        if (ownDocuments(row.exportDir ?? "", record).length > 1) persistQuietly(store, record);
        continue;
      }
      if ((record.arrivedAt ?? 0) < first) delete record.arrivedAt;
      // What another device has deleted is written no more. What lies here already is for the owner to remove.
      const isDue = row.server.status !== "deleted" && !record.exportDir && !awaitsFolder(store, record);
      if (joinFolder(store, record) || isDue) persistQuietly(store, record);
    }
    return hours;
  };
}
