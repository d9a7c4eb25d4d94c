import type { NoticePill } from "../shell/index.ts";
import { inLanguage, type Language } from "../words/language.ts";
import { REWRITE_FAILED } from "../words/rewrite-failed.ts";
import type { ToneFixHooks } from "./controller.ts";

type ShowWritingDeps = {
  pill: Pick<NoticePill, "setView" | "showOverlay" | "hideOverlay">;
  lang(): Language;
  /** An English sentence in that language. */
  say(sentence: string): string;
  platformId: string;
};

/** For a line that stays until the next one: longer than any rewrite takes. */
const LONGEST_MS = 32_000;

/** The rewrite's line at the top of the screen, which never takes the keyboard from the field. */
export function createShowWriting({ pill, lang, say, platformId }: ShowWritingDeps) {
  function showLine(kind: "work" | "done" | "fail", text: string, ms: number): void {
    const label = text.replace(/⌘(?=[A-Z])/g, platformId === "darwin" ? "⌘" : "Ctrl+");
    pill.setView({ state: "session", kind, label, error: "" });
    pill.showOverlay();
    pill.hideOverlay(ms || LONGEST_MS);
  }
  return {
    show: (kind, label, ms) => showLine(kind, say(label), ms),
    fail: (reason, ms) => showLine("fail", inLanguage(REWRITE_FAILED, lang())[reason], ms),
  } satisfies Pick<ToneFixHooks, "show" | "fail">;
}
