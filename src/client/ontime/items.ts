import type { Commitment } from "../api/commitment-shapes.ts";
import type { OwedWrite } from "./owed-writes.ts";

export type Items = ReturnType<typeof createItems>;

/** On Time's tasks in memory, by id. Decides which version of a task stays: this computer's or the server's. */
export function createItems({ owed }: { owed(): readonly OwedWrite[] }) {
  const items = new Map<string, Commitment>();

  /** Whether the server has yet to hear what was changed here. */
  const isOwed = (id: string, answered: OwedWrite | undefined) =>
    owed().some(
      (write) =>
        write !== answered &&
        (write.kind === "confirm" ? write.ids.includes(id) : write.kind === "patch" && write.id === id),
    );

  /**
   * Takes an item of the server, which may be its answer to a change, unless the one here is newer. Answers with the one
   * that stays.
   */
  function put(item: Commitment, answered?: OwedWrite): Commitment {
    const known = items.get(item.id);
    // Nothing takes back what was done.
    if (
      known &&
      !known.local &&
      item.status !== "done" &&
      (isOwed(item.id, answered) || known.rev > item.rev)
    )
      return known;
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
     * or got it after asking: `asked` are the items of then.
     */
    replaceAll(list: readonly Commitment[], asked: readonly Commitment[]): void {
      const named = new Set(list.map((item) => put(item).id));
      const owing = new Set(owed().map((write) => ("id" in write ? write.id : undefined)));
      for (const { id, local } of asked) if (!named.has(id) && !local && !owing.has(id)) items.delete(id);
    },
  };
}
