import type { NoticePill } from "../shell/index.ts";
import { neutralWriting } from "../words/desktop.ts";
import type { Language } from "../words/language.ts";
import type { NoticeKind } from "./controller.ts";

type ShowWritingDeps = {
  pill: Pick<NoticePill, "setView" | "showOverlay" | "hideOverlay">;
  lang(): Language;
  /** An English sentence in that language. */
  say(sentence: string): string;
  brand: { name: string; display?: string };
  platformId: string;
};

/** Longer than any rewrite takes. */
const LONGEST_MS = 32_000;

/** The rewrite's line at the top of the screen, which never takes the keyboard from the field. */
export function createShowWriting({ pill, lang, say, brand, platformId }: ShowWritingDeps) {
  return (kind: NoticeKind | string, label: string, ms = 0): void => {
    // A failure names no model or provider. The one notice that does is no failure: it says who gets the draft.
    const said = kind === "fail" ? neutralWriting(label, lang()) : label;
    const told = say(said.replaceAll("Quorvane", brand.display || brand.name)).replace(
      /⌘(?=[A-Z])/g,
      platformId === "darwin" ? "⌘" : "Ctrl+",
    );
    pill.setView({
      state: "session",
      kind: kind === "done" || kind === "fail" ? kind : "work",
      label: told,
      error: "",
    });
    pill.showOverlay();
    pill.hideOverlay(ms || LONGEST_MS);
  };
}
