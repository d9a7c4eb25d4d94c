import { attempt } from "../base/attempt.ts";
import { errorCodeOf } from "../base/error-message.ts";
import type { MeetingListRow, MeetingRecord } from "../record/index.ts";
import type { Meetings } from "./meetings.ts";

export function list(store: Meetings): Readonly<MeetingListRow>[] {
  return store.ids().flatMap((id) => rowIn(store, id) ?? []);
}

function rowIn(store: Meetings, id: string): Readonly<MeetingListRow> | undefined {
  try {
    return store.rows.get(id);
  } catch (error) {
    // Another program may hold the file for a moment: it is tried again each time.
    return ["ENOENT", "ENOTDIR"].includes(errorCodeOf(error)) ? undefined : { id, title: id, status: "?" };
  }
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
