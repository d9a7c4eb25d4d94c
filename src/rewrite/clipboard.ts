import type { Clock } from "../base/clock.ts";
import type { LogEvent } from "../base/log.ts";
import { codeOf } from "../client/index.ts";
import type { Desktop } from "../desktop/index.ts";
import type { DesktopWords } from "../words/desktop.ts";
import type { NoticeKind } from "./controller.ts";
import { fix } from "./fix.ts";
import type { ServerRewrite } from "./server-rewrite.ts";
import type { LoadedSettings } from "./settings.ts";

type ClipboardRewriteDeps = {
  server: ServerRewrite;
  hasSession(): boolean;
  syncWriting(): Promise<unknown>;
  settings(): LoadedSettings;
  clipboard: Desktop["clipboard"];
  words(): DesktopWords;
  show(kind: NoticeKind, label: string, ms: number): void;
  clock: Clock;
  log: LogEvent;
};

const FAILED_MS = 3500;

/** Rewrites what was copied, where no companion can reach the field itself. It is always the server's work. */
export function createClipboardRewrite(deps: ClipboardRewriteDeps): () => Promise<void> {
  const { server, clipboard, show } = deps;
  return async () => {
    const words = deps.words();
    const fail = (label: string) => show("fail", label, FAILED_MS);
    if (!deps.hasSession()) return fail(words.unreachable);
    try {
      const text = await clipboard.readText();
      show("work", server.notice(deps.settings()) || words.rewriting, 0);
      await deps.syncWriting();
      const result = await fix(text, server.rewrite, { bundle: "clipboard" }, deps.clock);
      if (!result.ok) {
        const said = { empty: words.copyFirst, too_long: words.tooLong, rejected: words.unchanged };
        return fail(said[result.why as keyof typeof said] ?? words.noModel);
      }
      if (result.same) return show("done", words.alreadyGood, 1800);
      await clipboard.writeText(result.text);
      show("done", words.onClipboard, 3500);
    } catch (error) {
      deps.log("clipboard-rewrite-failed", { code: codeOf(error) });
      fail(words.unchanged);
    }
  };
}
