import { existsSync } from "node:fs";
import { join } from "node:path";
import { atomicWrite } from "../base/atomic-write.ts";
import { attempt } from "../base/attempt.ts";
import { faultOf } from "../base/error-message.ts";
import {
  becomeWriter,
  forgetFailedExport,
  type SaveOptions,
  sayFailedExport,
  toMarkdown,
} from "../minutes/index.ts";
import type { MeetingListRow, MeetingRecord } from "../record/index.ts";
import type { Meetings } from "./meetings.ts";

/** A meeting at rest has all its files for people; any other has its live minutes only. */
export const isAtRest = ({ status }: Pick<MeetingListRow, "status">): boolean =>
  status === "done" || status === "error";

/** See the store's operation of this name. */
export function saveWithFiles(
  store: Meetings,
  meeting: MeetingRecord,
  { orNothing, emit = true, ...options }: SaveOptions,
): boolean {
  if (store.isGone(meeting)) return false;
  // What comes from the account is only written where there are files of this computer's.
  if (!meeting.quiet) becomeWriter(store, meeting);
  // Said in the record before the files are touched: a run that ends between the two leaves them to the next start.
  if (store.exportRoot()) meeting.exportDue ??= meeting.exportDir ? "changes" : true;
  const isSaved = store.saveQuietly(meeting);
  if (!isSaved && orNothing) return false;
  bringFiles(store, meeting, options);
  if (emit) store.emit("update", meeting);
  return isSaved;
}

/** Brings the files beside a record up to date. Whatever is still due then is tried again. */
export function bringFiles(
  store: Meetings,
  meeting: MeetingRecord,
  { write = () => store.exportMeeting(meeting), failed = "save" }: SaveOptions = {},
): void {
  if (!isAtRest(meeting)) {
    store.writeLive(meeting);
    return;
  }
  const errorBefore = meeting.error;
  forgetFailedExport(meeting);
  const folder = store.dir(meeting.id);
  // Where the store's drive is away, no folder is made in its place: all other meetings would count as deleted.
  if (existsSync(folder)) attempt(() => atomicWrite(join(folder, "meeting.md"), toMarkdown(meeting)));
  try {
    write();
  } catch (error) {
    store.options.log({ ev: "meeting-export-failed", id: meeting.id, error: faultOf(error, 120) });
    const isKnown = meeting.exportDue;
    meeting.exportDue ??= true;
    sayFailedExport(meeting, failed, error);
    // As long as a drive is away, thousands may fail in the same way each minute.
    if (!isKnown || meeting.error !== errorBefore) store.saveQuietly(meeting);
  }
  if (meeting.exportDue) store.due.files(meeting);
}
