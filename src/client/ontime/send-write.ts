import type { Api } from "../api/api.ts";
import { codeOf } from "../api/api-error.ts";
import { isLocal } from "./commitment.ts";
import { isUnknown, shortCode } from "./failure-code.ts";
import type { Items } from "./items.ts";
import type { Diag } from "./ontime-file.ts";
import type { OwedWrite } from "./owed-writes.ts";

export type SendingDeps = {
  api: Pick<Api, "createCommitment" | "patchCommitment" | "confirmCommitments" | "commitmentFired">;
  items: Items;
  diag: Diag;
  idMoves: Map<string, string>;
  /** The owed changes of an item follow it to its new id. */
  rename(from: string, to: string): void;
};

/** How one owed change of a task goes out to the server, and what the answer changes here. */
export function createSending({ api, items, diag, idMoves, rename }: SendingDeps) {
  return {
    async send(write: OwedWrite): Promise<void> {
      switch (write.kind) {
        case "patch": {
          items.put(await api.patchCommitment(write.id, write.body), write);
          return;
        }
        case "confirm": {
          const ids = write.ids.filter((id) => !isLocal(id));
          if (ids.length === 0) return;
          for (const item of await api.confirmCommitments(ids, write.opId)) items.put(item, write);
          return;
        }
        case "fired":
          await api.commitmentFired(write.id, write.body);
          return;
        case "create": {
          const item = await api.createCommitment(write.body);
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
      diag("reminder.sync_conflict", { commitmentId: id, winner: "server", code: codeOf(error) }, "warn");
      const op = write.kind === "patch" ? write.body.op : undefined;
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
