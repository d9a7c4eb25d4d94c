import { rmSync } from "node:fs";
import { atomicWrite } from "../../base/atomic-write.ts";
import { attempt } from "../../base/attempt.ts";
import { readJson } from "../../base/read-json.ts";

/** What is owed to the server waits in small files; a longer queue is a fault, not a backlog. */
export const MAX_ROWS = 200;

export type RowFile<Row> = {
  /** The file's valid rows, the first of them; none of a file that can't be read. */
  read(): Row[];
  /** Whether the rows are kept: otherwise only memory has them. */
  write(rows: readonly Row[]): boolean;
};

/** A file of rows that the owner alone can read; without rows there is no file. `check` drops what is no row. */
export function createRowFile<Row>(
  file: string,
  check: (row: unknown) => Row | undefined,
  keep: (rows: Row[]) => Row[],
): RowFile<Row> {
  const valid = (rows: readonly unknown[]) => rows.flatMap((row) => check(row) ?? []);
  return {
    read() {
      const saved = readJson(file);
      return Array.isArray(saved) ? valid(saved).slice(0, MAX_ROWS) : [];
    },
    write(rows) {
      const kept = keep(valid(rows));
      const done = attempt(() => {
        if (kept.length === 0) rmSync(file, { force: true });
        else atomicWrite(file, JSON.stringify(kept), { mode: 0o600 });
        return true;
      });
      return done === true;
    },
  };
}
