import { readFileSync, statSync } from "node:fs";
import { join } from "node:path";
import { atomicWrite } from "../base/atomic-write.ts";
import { attempt } from "../base/attempt.ts";
import { isRecord } from "../base/is-record.ts";
import { readJson } from "../base/read-json.ts";
import { type MeetingListRow, rowOf } from "../record/index.ts";

const FILE = ".rows.json";
/** To be raised with every change of what a row holds. */
const FORM = 1;

type Saved = { mark: string; row: MeetingListRow };

/**
 * A row for each meeting as its file has it. Only the store writes these files, so each is read once in a run, and
 * over the years not even that: the rows are kept in one file, each valid as long as its record has the same size and
 * time. That file may be lost at any moment; the next start then reads all records again.
 */
export function createRowCache(root: string) {
  const file = join(root, FILE);
  const rows = new Map<string, Saved>();
  let kept: Record<string, unknown> | undefined;
  let read = 0;

  const recordOf = (id: string) => join(root, id, "meeting.json");

  function markOf(id: string): string {
    const { size, mtimeMs } = statSync(recordOf(id));
    return `${size} ${mtimeMs}`;
  }

  function keptRow(id: string, mark: string): MeetingListRow | undefined {
    if (!kept) {
      const saved = readJson(file);
      kept = isRecord(saved) && saved.form === FORM && isRecord(saved.rows) ? saved.rows : {};
    }
    const saved = Object.hasOwn(kept, id) ? (kept[id] as Partial<Saved> | null) : null;
    return saved?.mark === mark && saved.row?.id === id ? saved.row : undefined;
  }

  return {
    /** Throws when there is no such record, or when nobody can read it. */
    get(id: string): MeetingListRow {
      const known = rows.get(id);
      if (known) return known.row;
      const mark = markOf(id);
      let row = keptRow(id, mark);
      if (!row) {
        row = { ...rowOf(JSON.parse(readFileSync(recordOf(id), "utf8"))), id };
        read++;
      }
      rows.set(id, { mark, row });
      return row;
    },
    /** After the record was saved. */
    set(id: string, row: MeetingListRow): void {
      rows.set(id, { mark: attempt(() => markOf(id)) ?? "", row });
    },
    delete: (id: string) => rows.delete(id),
    values: () => [...rows.values()].map(({ row }) => row),
    /** How many records had to be read in this run. */
    readCount: () => read,
    save(): void {
      if (rows.size === 0) return;
      attempt(() => atomicWrite(file, JSON.stringify({ form: FORM, rows: Object.fromEntries(rows) })));
    },
  };
}
