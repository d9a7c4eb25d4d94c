import { statSync } from "node:fs";
import type { ServerRecord } from "../account/index.ts";
import { atomicWrite } from "../base/atomic-write.ts";
import type { LogEvent } from "../base/log.ts";
import { type Api, codeOf, thisSession } from "../client/index.ts";
import { STYLE_TEMPLATE, textOf, type WritingFiles } from "./writing-files.ts";

type StyleSyncDeps = {
  /** Null without a server or without a session. */
  api(): Api | null;
  files: Pick<WritingFiles, "instruction" | "style">;
  record: ServerRecord;
  log: LogEvent;
};

const STYLE_MAX = 60_000;

/** Keeps the account's copy of the person's instruction and style like the files here, which are the truth. */
export function createStyleSync({ api, files, record, log }: StyleSyncDeps) {
  /** When the files that went up last had been changed. */
  let lastSig = "";
  const signature = () =>
    [files.instruction, files.style]
      .map((file) => statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? "")
      .join(" ");
  const isUntouched = (style: string | undefined) => style === undefined || style === STYLE_TEMPLATE;

  return {
    /** Sends the files when they have changed; answers whether it did. */
    async syncWriting(): Promise<boolean> {
      const server = api();
      if (!server) return false;
      try {
        const sig = signature();
        if (sig === lastSig) return false;
        const [instruction, style] = [files.instruction, files.style].map(textOf);
        const body = {
          ...(instruction !== undefined && { instruction }),
          // The account may hold the style of another computer, which this one has yet to take over.
          ...(!isUntouched(style) && { style: style! }),
        };
        if (Object.keys(body).length > 0) await server.putWriting(body);
        lastSig = sig;
        return Object.keys(body).length > 0;
      } catch (error) {
        log("writing-sync-failed", { code: codeOf(error) });
        return false;
      }
    },

    /** Takes the account's style over, once, where nobody has written one; answers whether it did. */
    async adoptStyle(): Promise<boolean> {
      const server = api();
      if (!server || record.get().styleAdopted === true) return false;
      const isFree = () => isUntouched(textOf(files.style));
      try {
        if (!isFree()) return false;
        const { style } = await thisSession(server)(server.getWriting);
        if (typeof style !== "string" || !style.trim() || style === STYLE_TEMPLATE) return false;
        // The person may have written one while the server was asked.
        if (!isFree()) return false;
        atomicWrite(files.style, style.slice(0, STYLE_MAX), { mode: 0o600 });
        record.set("styleAdopted", true);
        log("style-adopted");
        return true;
      } catch (error) {
        log("style-adopt-failed", { code: codeOf(error) });
        return false;
      }
    },
  };
}
