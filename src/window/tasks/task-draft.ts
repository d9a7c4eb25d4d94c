import { DRAFT_KINDS, mailDraft } from "../../client/index.ts";
import type { CommitmentDraft } from "../../ui/index.ts";
import type { WindowContext } from "../context.ts";
import { failureCode, Refused } from "../notices.ts";

/** The sheet with a mail that does a task. The server writes it; the person sends it. */
export function createTaskDraft(context: WindowContext) {
  const { client, log } = context;
  let sheet: CommitmentDraft | null = null;

  /** Copies the draft if it is ready, and answers that draft. */
  async function copy(): Promise<CommitmentDraft | undefined> {
    if (sheet?.status !== "ready") return undefined;
    const ready = sheet;
    await context.copyText([ready.subject, ready.body].filter(Boolean).join("\n\n"));
    return ready;
  }

  return {
    view: () => sheet,
    async open(id: string): Promise<void> {
      const task = client.ontime.get(id);
      if (!task || !DRAFT_KINDS.includes(task.kind)) throw new Refused("bad_request");
      const mine: CommitmentDraft = { id, status: "loading", subject: "", body: "" };
      sheet = mine;
      context.push();
      try {
        const draft = await client.ontime.draft(id);
        if (sheet === mine) sheet = { id, status: "ready", ...draft };
      } catch (error) {
        log("ontime-draft-failed", { code: failureCode(error) });
        if (sheet === mine) sheet = { ...mine, status: "error" };
      }
    },
    async copy(): Promise<void> {
      const copied = await copy();
      // The sheet may hold another draft by now, or be closed.
      if (copied && sheet === copied) sheet = { ...copied, copied: true };
    },
    async mail(): Promise<void> {
      const copied = await copy();
      if (!copied) return;
      await context.openAddress(mailDraft(copied.subject, copied.body, context.platformId).url);
    },
    close(): void {
      sheet = null;
    },
  };
}
