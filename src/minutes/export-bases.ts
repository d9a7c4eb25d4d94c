import { resolve } from "node:path";
import { atomicWrite } from "../base/atomic-write.ts";
import { attempt } from "../base/attempt.ts";
import { isInside } from "../base/is-inside.ts";
import { readJson } from "../base/read-json.ts";
import { listOf, readAs, recordOf, string } from "../base/shapes.ts";

/**
 * The folders that this store has exported to, the present one first. Whatever lies elsewhere belongs to the person:
 * no index is written there, no folder tidied, and no opened document taken along.
 */
export type ExportBases = {
  /** From now on this is the present one. */
  use(base: string): void;
  isBase(folder: string): boolean;
  /** Whether a folder is one of them, or lies in one. */
  contain(folder: string): boolean;
};

const SAVED = recordOf({ bases: listOf(string) });

export function createExportBases(file: string): ExportBases {
  let bases = readAs(readJson(file), SAVED)?.bases.filter(Boolean) ?? [];
  // Without the file the next change of the folder only leaves an index behind.
  const save = () => attempt(() => atomicWrite(file, JSON.stringify({ bases })));

  return {
    use(given) {
      const base = resolve(given);
      if (bases[0] === base) return;
      bases = [base, ...bases.filter((one) => one !== base)];
      save();
    },
    isBase: (folder) => bases.includes(resolve(folder)),
    contain: (folder) => bases.some((base) => base === resolve(folder) || isInside(base, folder)),
  };
}
