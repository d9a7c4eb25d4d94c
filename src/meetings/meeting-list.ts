import { readFileSync, type Stats, statSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "../base/attempt.ts";
import { type MeetingListRow, type MeetingRecord, rowOf } from "../record/index.ts";
import type { Meetings } from "./meetings.ts";

/** A row, and the file that it tells of. */
export type KnownRow = { row: MeetingListRow; file: Stats };

/** The rows as the files have them now; a file that hasn't changed is not read again. */
export function list(store: Meetings): MeetingListRow[] {
  return store.ids().flatMap((id) => {
    const path = join(store.options.root, id, "meeting.json");
    const file = attempt(() => statSync(path));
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

/** The records of the meetings whose rows fit, newest first. One that can't be read costs only itself. */
export function meetingsWhere(
  store: Pick<Meetings, "list" | "load">,
  fits: (row: MeetingListRow) => unknown,
): MeetingRecord[] {
  const rows = attempt(() => store.list()) ?? [];
  return rows
    .filter((row) => attempt(() => fits(row)))
    .flatMap(({ id }) => attempt(() => store.load(id)) ?? []);
}

/** After a save: a recording is saved with each piece, and reading it back each time would cost more than that. */
export function noteSaved(store: Meetings, meeting: MeetingRecord, path: string): void {
  const file = attempt(() => statSync(path));
  if (file) store.rows.set(meeting.id, { row: rowOf(meeting), file });
}

/** Every save makes a new file. */
function isSame(one: Stats, other: Stats): boolean {
  return one.ino === other.ino && one.size === other.size && one.mtimeMs === other.mtimeMs;
}

function readRow(id: string, path: string): MeetingListRow {
  try {
    return { ...rowOf(JSON.parse(readFileSync(path, "utf8"))), id };
  } catch {
    return { id, title: id, status: "?" };
  }
}
