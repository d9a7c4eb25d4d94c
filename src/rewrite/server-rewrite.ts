import type { ServerRecord } from "../account/index.ts";
import { type Api, ApiError, codeOf } from "../client/index.ts";
import type { DesktopWords } from "../words/desktop.ts";
import { type EngineAnswer, noModel, type RewriteContext, timedOut } from "./fix.ts";
import { ENGINES, type LoadedSettings } from "./settings.ts";

type ServerRewriteDeps = {
  /** Null without a server or without a session. */
  api(): Api | null;
  /** The application runs as the packaged one, the owner's copy included. */
  packaged: boolean;
  record: ServerRecord;
  words(): DesktopWords;
};

export type ServerRewrite = ReturnType<typeof createServerRewrite>;

const SERVER = "server";

/** Has the maker's server rewrite a draft. */
export function createServerRewrite({ api, packaged, record, words }: ServerRewriteDeps) {
  return {
    /** With a session the server does every rewrite; a developer's copy may leave it to a model on this computer. */
    takes: ({ engine }: Pick<LoadedSettings, "engine">): boolean =>
      api() !== null && (packaged || ENGINES[engine].cloud),

    /** Why the server can't be asked. After a sign-out only a sign-in helps. */
    whyAway(): "signIn" | "unreachable" | undefined {
      if (api() !== null) return undefined;
      return record.get().signedOut === true ? "signIn" : "unreachable";
    },

    /** Says once to each account where the draft goes; empty from then on. */
    notice(): string {
      const { account, guest, noticedServer } = record.get();
      const reader = account ?? guest ?? "";
      // An earlier version wrote `true`, which doesn't say who has read it.
      const readers = [noticedServer].flat().filter((one) => typeof one === "string");
      if (readers.includes(reader)) return "";
      record.set("noticedServer", [...readers, reader]);
      return words().rewriteNotice;
    },

    async rewrite(text: string, { bundle, selection }: RewriteContext): Promise<EngineAnswer> {
      const server = api();
      if (!server) throw noModel();
      const answer = await server
        .rewrite({
          text,
          ...(bundle && { app: bundle }),
          ...(typeof selection === "boolean" && { selection }),
        })
        .catch((error: unknown) => {
          const isLate = ["timeout", "rate_limited"].includes(codeOf(error));
          throw isLate || (error instanceof ApiError && error.status === 429) ? timedOut() : noModel();
        });
      if (answer.ok) {
        const marks = { engine: SERVER, model: "", cut: answer.styleCut === true };
        if (answer.same) return { text, ...marks };
        if (answer.text) return { text: answer.text, ...marks };
      } else if (answer.why !== "rejected") {
        // "limit" counts as late, too: what is said of a usage limit names a provider.
        throw answer.why === "timeout" || answer.why === "limit" ? timedOut() : noModel();
      }
      return { text: "", engine: SERVER };
    },
  };
}
