import { readFileSync, type Stats, statSync } from "node:fs";
import { join } from "node:path";
import type { MeetingRecord, MeetingStatus } from "../record/index.ts";
import type { Meetings } from "./meetings.ts";

/** One row of the list. `org` is null for a meeting from before work contexts. */
export type MeetingListRow = {
  id: string;
  title: string;
  /** "?": the record can't be read. */
  status: MeetingStatus | "?";
  startedAt?: number;
  elapsed?: number;
  date?: string;
  org?: string | null;
};

/** A row, and the file it was read from. */
export type KnownRow = { row: MeetingListRow; file: Stats };

/** The rows as the files have them now; a file that hasn't changed is not read again. */
export function list(store: Meetings): MeetingListRow[] {
  return store.ids().flatMap((id) => {
    const path = join(store.options.root, id, "meeting.json");
    const file = statOf(path);
    if (!file) {
      store.rows.delete(id);
      return [];
    }
    const known = store.rows.get(id);
    const row = known && isSame(known.file, file) ? known.row : readRow(id, path);
    // A file that can't be read may only be held by another program at this moment.
    if (row.status !== "?") store.rows.set(id, { row, file });
    return [{ ...row }];
  });
}

function statOf(path: string): Stats | undefined {
  try {
    return statSync(path);
  } catch {
    return undefined;
  }
}

/** Every save makes a new file. */
function isSame(one: Stats, other: Stats): boolean {
  return one.ino === other.ino && one.size === other.size && one.mtimeMs === other.mtimeMs;
}

function readRow(id: string, path: string): MeetingListRow {
  try {
    const saved = JSON.parse(readFileSync(path, "utf8")) as MeetingRecord;
    const { title, status, startedAt, elapsed, date, context } = saved;
    const org = context ? (context.state === "unsorted" || !context.org ? "unsorted" : context.org) : null;
    return { id, title, status, startedAt, elapsed, date, org };
  } catch {
    return { id, title: id, status: "?" };
  }
}
