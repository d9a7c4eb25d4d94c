import { dirname } from "node:path";
import { type Indexed, isOrgFolder } from "./meeting-index.ts";
import type { MinutesStore } from "./store.ts";

/** Has the Index.md of these roots written anew, and after them those of the export bases that they belong to. */
export function reindex(store: Indexed & Pick<MinutesStore, "indexes">, given: (string | null)[]): void {
  const roots = given.filter((root) => root !== null);
  const organisations = roots.filter((root) => isOrgFolder(store, root));
  const bases = roots.map((root) => (isOrgFolder(store, root) ? dirname(root) : root));
  for (const root of new Set([...organisations, ...bases])) store.indexes.ask(root);
}

/**
 * Many meetings are about to be written: their indexes and the owner's vaults wait for the last of them, which the answer
 * tells. It ends with the indexes.
 */
export function deferRebuilds({
  indexes,
  vault,
}: Pick<MinutesStore, "indexes" | "vault">): () => Promise<void> {
  const goOn = [vault.deferRebuilds?.(), indexes.defer()];
  return () => {
    for (const start of goOn) start?.();
    return indexes.settled();
  };
}
