import type { Clock } from "../base/clock.ts";
import type { LogEvent } from "../base/log.ts";
import { codeOf } from "../client/index.ts";
import type { Desktop } from "../desktop/index.ts";
import type { DesktopWords } from "../words/desktop.ts";
import type { RewriteFailure } from "../words/rewrite-failed.ts";
import type { ToneFixHooks } from "./controller.ts";
import { fix } from "./fix.ts";
import type { ServerRewrite } from "./server-rewrite.ts";

type ClipboardRewriteDeps = Pick<ToneFixHooks, "show" | "fail"> & {
  server: ServerRewrite;
  syncWriting(): Promise<unknown>;
  clipboard: Desktop["clipboard"];
  words(): DesktopWords;
  clock: Clock;
  log: LogEvent;
};

const WHY: Record<string, RewriteFailure> = {
  empty: "copyFirst",
  too_long: "copyPart",
  rejected: "unchanged",
};

/** Rewrites the copied text, from the tray's menu on Windows without the keyboard companion. Only the server does this. */
export function createClipboardRewrite(deps: ClipboardRewriteDeps): () => Promise<void> {
  const { server, clipboard, show } = deps;
  return async () => {
    const words = deps.words();
    const fail = (reason: RewriteFailure) => deps.fail(reason, 3500);
    const whyAway = server.whyAway();
    if (whyAway) return fail(whyAway);
    try {
      const text = await clipboard.readText();
      show("work", server.notice() || words.rewriting, 0);
      await deps.syncWriting();
      const result = await fix(text, server.rewrite, { bundle: "clipboard" }, deps.clock);
      if (!result.ok) return fail(WHY[result.why] ?? "noModel");
      if (result.same) return show("done", words.alreadyGood, 1800);
      // A write would lose what the person has copied meanwhile.
      if ((await clipboard.readText()) !== text) return fail("copiedSince");
      await clipboard.writeText(result.text);
      show("done", words.onClipboard, 3500);
    } catch (error) {
      deps.log("clipboard-rewrite-failed", { code: codeOf(error) });
      fail("unchanged");
    }
  };
}
