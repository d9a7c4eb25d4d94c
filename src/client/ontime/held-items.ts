import type { Commitment } from "../api/commitment-shapes.ts";
import { clean } from "./commitment.ts";
import type { OwedWrite } from "./owed-writes.ts";

export type HeldItems = ReturnType<typeof createHeldItems>;

/** The items by id, and which of two versions stays. */
export function createHeldItems({ owed }: { owed(): readonly OwedWrite[] }) {
  const items = new Map<string, Commitment>();

  /** Whether the server has yet to hear what was changed here. */
  const isOwed = (id: string, answered: OwedWrite | undefined) =>
    owed().some(
      (write) =>
        write !== answered &&
        (write.kind === "confirm" ? write.ids.includes(id) : write.kind === "patch" && write.id === id),
    );

  /**
   * Takes an item of the server, which may be its answer to a change, unless what is held is newer. Answers with the one
   * that stays.
   */
  function put(given: unknown, answered?: OwedWrite): Commitment | undefined {
    const item = clean(given);
    if (!item) return undefined;
    const held = items.get(item.id);
    // Nothing takes back what was done.
    if (held && !held.local && item.status !== "done" && (isOwed(item.id, answered) || held.rev > item.rev))
      return held;
    items.set(item.id, item);
    return item;
  }

  return {
    put,
    get: (id: string) => items.get(id),
    all: () => [...items.values()],
    set: (item: Commitment) => void items.set(item.id, item),
    delete: (id: string) => items.delete(id),
    clear: () => items.clear(),
    /**
     * Takes the server's whole list. What it doesn't name is gone, unless this computer still owes something for it,
     * or got it after asking: `asked` is what was held then.
     */
    replaceAll(list: readonly unknown[], asked: readonly Commitment[]): void {
      const named = new Set(list.map((item) => put(item)?.id));
      const owing = new Set(owed().map((write) => ("id" in write ? write.id : undefined)));
      for (const { id, local } of asked) if (!named.has(id) && !local && !owing.has(id)) items.delete(id);
    },
  };
}
