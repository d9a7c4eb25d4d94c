import { readFileSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "../base/attempt.ts";
import { type MeetingListRow, type MeetingRecord, rowOf } from "../record/index.ts";
import type { Meetings } from "./meetings.ts";

/**
 * A row for each meeting as its file has it. Only the store writes these files, so each is read once: `save` and
 * `forget` keep the rows right.
 */
export function list(store: Meetings): MeetingListRow[] {
  return store.ids().flatMap((id) => {
    const row = store.rows.get(id) ?? readRow(store, id);
    return row ? [{ ...row }] : [];
  });
}

function readRow(store: Meetings, id: string): MeetingListRow | undefined {
  try {
    const text = readFileSync(join(store.options.root, id, "meeting.json"), "utf8");
    const row = { ...rowOf(JSON.parse(text)), id };
    store.rows.set(id, row);
    return row;
  } catch (error) {
    const { code = "" } = error as NodeJS.ErrnoException;
    // Another program may hold the file for a moment: it is tried again each time.
    return ["ENOENT", "ENOTDIR"].includes(code) ? undefined : { id, title: id, status: "?" };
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
