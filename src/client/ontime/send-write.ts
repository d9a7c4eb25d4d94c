import type { Api } from "../api/api.ts";
import { failure } from "../api/api-error.ts";
import { thisSession } from "../api/this-session.ts";
import { clean, isLocal } from "./commitment.ts";
import { isUnknown, shortCode } from "./failure-code.ts";
import type { HeldItems } from "./held-items.ts";
import type { Diag } from "./ontime-file.ts";
import type { OwedWrite } from "./owed-writes.ts";

export type SendingDeps = {
  api: Pick<
    Api,
    "generation" | "createCommitment" | "patchCommitment" | "confirmCommitments" | "commitmentFired"
  >;
  items: HeldItems;
  diag: Diag;
  idMoves: Map<string, string>;
  /** The owed changes of an item follow it to its new id. */
  rename(from: string, to: string): void;
};

/** How one owed change goes out, and what its answer changes here. */
export function createSending({ api, items, diag, idMoves, rename }: SendingDeps) {
  return {
    async send(write: OwedWrite): Promise<void> {
      const ask = thisSession(api);
      switch (write.kind) {
        case "patch": {
          items.put(await ask(() => api.patchCommitment(write.id, write.body)), write);
          return;
        }
        case "confirm": {
          const ids = write.ids.filter((id) => !isLocal(id));
          if (ids.length === 0) return;
          const confirmed = await ask(() => api.confirmCommitments(ids, write.opId));
          for (const item of confirmed.items) items.put(item, write);
          return;
        }
        case "fired":
          await ask(() => api.commitmentFired(write.id, write.body));
          return;
        case "create": {
          const item = clean(await ask(() => api.createCommitment(write.body)));
          // A cut answer: asked again, the server gives the same item.
          if (!item) throw failure("network");
          const from = write.id;
          if (items.get(from)?.local) idMoves.set(from, item.id);
          items.delete(from);
          items.set(item);
          rename(from, item.id);
        }
      }
    },
    /** The server's copy stands. A refused change of the bell is undone at once, and the list read again. */
    refused(write: OwedWrite, error: unknown): boolean {
      const id = "id" in write ? write.id : "";
      const { code = "rejected" } = (error ?? {}) as { code?: string };
      diag("reminder.sync_conflict", { commitmentId: id, winner: "server", code }, "warn");
      const op = write.kind === "patch" ? write.body?.op : undefined;
      const isBell = op === "mute" || op === "unmute";
      if (isBell) diag("reminder.mute_failed", { code: shortCode(error) }, "warn");
      if (isUnknown(error)) {
        items.delete(id);
        return false;
      }
      const item = isBell && items.get(id);
      if (item) items.set({ ...item, reminderOff: op === "unmute" });
      return isBell;
    },
  };
}
