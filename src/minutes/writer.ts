import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { join } from "node:path";
import type { MeetingRecord } from "../record/index.ts";
import type { MinutesStore } from "./store.ts";

/** An opened document has no folder of pieces, and neither has the account's copy. */
export const isRecordedHere = (store: Pick<MinutesStore, "dir">, id: string): boolean =>
  existsSync(join(store.dir(id), "segments"));

/**
 * Who writes in a meeting's folder among the person's files, moves and deletes it: the computer that recorded the meeting,
 * and each on which a person has changed it. The record there lists what was written. Any other computer only reads it.
 */
export const isWriter = (
  store: Pick<MinutesStore, "dir">,
  { id, written }: Pick<MeetingRecord, "id" | "written">,
): boolean => written !== undefined || isRecordedHere(store, id);

/** Somebody changes the meeting on this computer. */
export function becomeWriter(store: Pick<MinutesStore, "dir">, meeting: MeetingRecord): void {
  if (isWriter(store, meeting)) return;
  if (!meeting.fromServer) {
    // The meeting was opened from a colleague's document. Their folder stays theirs, and this meeting gets its own.
    delete meeting.exportDir;
    meeting.copy = randomUUID();
  }
  // The meeting's folder may still be on its way here.
  else if (!meeting.exportDir) return;
  meeting.written = {};
}
