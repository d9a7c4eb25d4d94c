/*
 * Keeps focus and reachability in step with whichever dialog the last drawing left on top.
 * `afterDrawing` has to run after each drawing: it finds the top dialog, makes everything beside
 * it inert, and moves the focus only when the kind of dialog has changed. The kind shown, the
 * opener and the elements switched off are remembered from one drawing to the next.
 */
import { focusables } from "../keyboard/tab-trap.ts";
import { byData, controlOf, focusOn, type Page } from "../page.ts";

const KINDS = ["delacct", "delreason", "delmeet", "share", "speaker", "recap"] as const;
type Kind = (typeof KINDS)[number] | "notice";

/** Of several dialogs the last one drawn lies on top and is the live one. */
export const openDialog = (root: Element): HTMLElement | null =>
  [...root.querySelectorAll<HTMLElement>(".dveil .dcard")].at(-1) ?? null;

/**
 * While a dialog is open nothing beside it can be pressed or reached. It takes the keyboard when it opens, and gives
 * it back to what opened it.
 */
export function createDialogs({ root, ui }: Pick<Page, "root" | "ui">) {
  let shown: Kind | null = null;
  let opener: HTMLElement | null = null;
  const switchedOff = new Set<HTMLElement>();

  // Climbs from the veil to `root` and collects the siblings at each level. Without a dialog the
  // set is empty, so everything switched off before is released.
  function switchOffAround(dialog: HTMLElement | null): void {
    const beside = new Set<HTMLElement>();
    const veil = dialog?.closest<HTMLElement>(".dveil");
    for (let on: HTMLElement | null | undefined = veil; on && on !== root; on = on.parentElement)
      for (const sibling of on.parentElement?.children ?? [])
        if (sibling !== on) beside.add(sibling as HTMLElement);
    for (const element of switchedOff)
      if (!beside.has(element)) {
        element.inert = false;
        switchedOff.delete(element);
      }
    // An element that was already inert is not recorded, so closing the dialog doesn't wake it.
    for (const element of beside)
      if (!element.inert) {
        element.inert = true;
        switchedOff.add(element);
      }
  }

  function focusInside(dialog: HTMLElement): void {
    const wanted = ["confirm", "name", "q"].map((name) => dialog.querySelector(`[data-f="${name}"]`));
    const button = focusables(dialog).find((element) => element.localName === "button");
    // `some` stops at the first element that really takes the focus; the button is the last
    // resort.
    [...wanted, button].some((element) => focusOn(element));
  }

  function giveBack(kind: Kind): void {
    const from = {
      share: () => controlOf(root, "share:open"),
      recap: () => controlOf(root, "recap:open"),
      delacct: () => controlOf(root, "account:delete:open"),
      delreason: () => controlOf(root, "account:delete:open"),
      notice: () => controlOf(root, "notice:open"),
      delmeet: () =>
        (ui.delFocus && byData(root, "del", ui.delFocus)?.querySelector(".mrow")) ||
        root.querySelector(".mrow"),
      speaker: () => null,
    }[kind]();
    if (!focusOn(from) && opener?.isConnected && kind !== "speaker") focusOn(opener);
  }

  return {
    /** `before`: what had the keyboard before this drawing. */
    afterDrawing(before: HTMLElement | null): void {
      const dialog = openDialog(root);
      const scope = dialog?.closest<HTMLElement>("[data-scope]") ?? dialog?.querySelector("[data-scope]");
      const name = scope?.dataset.scope;
      const kind = dialog ? (KINDS.find((one) => one === name) ?? "notice") : null;
      // This runs even if the kind is unchanged, as a drawing may bring new elements. It must also
      // precede `giveBack`, because `focusOn` refuses anything still inert.
      switchOffAround(dialog);
      if (kind === shown) return;
      const was = shown;
      shown = kind;
      if (dialog) {
        // When one dialog replaces another, the opener from before the earlier one is kept.
        if (!was) opener = before;
        focusInside(dialog);
      } else if (was) {
        giveBack(was);
        opener = null;
      }
    },
  };
}
