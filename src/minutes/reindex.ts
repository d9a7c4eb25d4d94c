import { dirname } from "node:path";
import { attempt } from "../base/attempt.ts";
import { breathe } from "../base/breathe.ts";
import { faultOf } from "../base/error-message.ts";
import { inSteps } from "../base/steps.ts";
import { isOrgFolder, type Rebuilt, rebuilding } from "./meeting-index.ts";
import type { MinutesStore } from "./store.ts";

type Asked = Rebuilt & Pick<MinutesStore, "due">;

/** The given roots, and after them, once each, the export bases that they belong to. */
function withBases(store: Rebuilt, given: Iterable<string | null>): Set<string> {
  const roots = [...new Set(given)].filter((root) => root !== null);
  const organisations = roots.filter((root) => isOrgFolder(store, root));
  return new Set([
    ...organisations,
    ...roots.map((root) => (isOrgFolder(store, root) ? dirname(root) : root)),
  ]);
}

/**
 * Rebuilds the indexes of these roots and their bases in small steps: those of thousands of meetings take long, and a
 * recording may run. Each root asked for stands in `rebuilding` until its index is written; who asks again meanwhile has
 * it begun anew.
 */
async function reindexInTurn(store: Asked, given: Iterable<string | null>): Promise<void> {
  const roots = withBases(store, given);
  const asked = {};
  for (const root of roots) store.rebuilding.set(root, asked);
  await breathe();
  const failures: unknown[] = [];
  for (const root of roots) {
    if (store.rebuilding.get(root) !== asked) continue;
    try {
      await inSteps(rebuilding(store, root), () => {});
    } catch (error) {
      failures.push(error);
      store.due.index(root);
    }
  }
  if (failures.length > 0) throw failures[0];
}

/** The same in the background. */
export function reindex(store: Asked & Pick<MinutesStore, "options">, roots: (string | null)[]): void {
  reindexInTurn(store, roots).catch((error) =>
    store.options.log({ ev: "meeting-index-failed", error: faultOf(error, 120) }),
  );
}

/** The run ends: writes at once what is still asked for, and answers whether all of it could be written. */
export function finishIndexes(store: Pick<MinutesStore, "rebuilding" | "rebuildIndex">): boolean {
  for (const root of [...store.rebuilding.keys()]) attempt(() => store.rebuildIndex(root));
  return store.rebuilding.size === 0;
}

/** Collects the folders whose index is asked for; the answer rebuilds them, once each, and the owner's vaults. */
export function deferIndexes(store: Asked & Pick<MinutesStore, "reindex" | "vault">): () => Promise<void> {
  const rebuildVaults = store.vault.holdRebuilds?.();
  const wanted = new Set<string>();
  const collect = (roots: (string | null)[]) => {
    for (const root of withBases(store, roots)) {
      wanted.add(root);
      store.rebuilding.set(root, wanted);
    }
  };
  store.reindex = collect;
  return async () => {
    rebuildVaults?.();
    // Another long work may have begun meanwhile.
    if (store.reindex === collect) Reflect.deleteProperty(store, "reindex");
    await reindexInTurn(store, wanted);
  };
}
