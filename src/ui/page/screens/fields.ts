import { NAME_MAX } from "../../../words/speakers.ts";
import type { UiState } from "../../state/ui-state.ts";
import { OTHER_MAX } from "../../views/onboarding-draft.ts";
import { ADDRESS_MAX } from "../../views/sharing.ts";
import type { Unsaved } from "../drawing/unsaved.ts";
import { fieldOf, type Page } from "../page.ts";
import type { HomeSearch } from "./home-search.ts";

/** Suggestions are asked for once the typing rests. */
const REST_MS = 200;

export type Fields = ReturnType<typeof createFields>;

/** What typing does beside filling the field: it searches, counts, and readies buttons. */
export function createFields(page: Page, search: HomeSearch, unsaved: Unsaved) {
  const { root, ui, timers, send, state } = page;

  const shareField = () => fieldOf(root, "share", "q");

  /** Share can be pressed once something is typed and the last answer has come. */
  function readyToShare(): void {
    const share = root.querySelector<HTMLButtonElement>(".sharesheet .shgo");
    if (share) share.disabled = !shareField()?.value.trim() || Boolean(ui.shareTyped ?? state()?.share?.busy);
  }

  function typeAddress(words: string): void {
    readyToShare();
    // What was wrong with the last words says nothing about these.
    for (const error of root.querySelectorAll<HTMLElement>(".sharesheet .sherr")) {
      error.hidden = true;
      page.changed(error);
    }
    send("share:edit", { q: words.slice(0, ADDRESS_MAX) });
    timers.set("shareq", REST_MS, () =>
      send("share:query", { q: shareField()?.value.slice(0, ADDRESS_MAX) ?? "" }),
    );
  }

  function typed(scope: string, name: string, words: string): void {
    const field = `${scope}|${name}`;
    if (field === "search|query") search.typed(words);
    else if (field === "share|q") typeAddress(words);
    else {
      if (field === "speaker|name" && ui.spk) ui.spk.typed = words.slice(0, NAME_MAX);
      else if (scope.startsWith("obq-") && name === "other" && ui.ob) ui.ob.other = words.slice(0, OTHER_MAX);
      unsaved.read();
      // A counter or a chip may follow the words.
      page.render();
    }
  }

  return {
    shareField,
    readyToShare,
    /** After Share the field is emptied; when sharing failed the typed words stay. */
    shareSettled({ share }: UiState): void {
      if (!ui.shareTyped || share?.busy) return;
      ui.shareTyped = false;
      if (!share?.justShared || share.q) return;
      const field = shareField();
      if (field) field.value = "";
      timers.clear("shareq");
    },
    install(): void {
      document.addEventListener("input", ({ target }) => {
        const field = target as HTMLInputElement;
        const { f } = field.dataset;
        const scope = f && field.closest<HTMLElement>("[data-scope]")?.dataset.scope;
        if (f && scope) typed(scope, f, field.value);
      });
      document.addEventListener("change", ({ target }) => {
        const field = target as HTMLInputElement;
        const { change, f } = field.dataset;
        if (change !== "settings:ontime" || !field.value || field.closest("[inert]")) return;
        send(change, f === "quietStart" ? { quietStart: field.value } : { quietEnd: field.value });
      });
      document.addEventListener("submit", (event) => event.preventDefault());
    },
  };
}
