import { createListGuard, createSpotGuard, createUndoGuard } from "../click-guards.ts";
import type { Fields } from "../fields.ts";
import type { Page } from "../page.ts";
import { DONE, type Press, type Presses } from "../press.ts";

const ONE_CLICK = new Set(["share:add", "share:remove", "share:resend", "share:undo", "share:forget"]);

/** The share sheet's rows act at one click and change under the pointer: guards drop what was meant for another row. */
export function createShareSheet({ page, fields }: { page: Page; fields: Fields }) {
  const { root, ui, clock, timers } = page;
  const list = createListGuard({ now: clock.now });
  const undo = createUndoGuard({ now: clock.now });
  const spot = createSpotGuard();

  const all = (selector: string) => [...root.querySelectorAll<HTMLElement>(`.sharesheet ${selector}`)];
  const rows = () =>
    all(":is(.shresults, .shline) [data-a]")
      .map(({ dataset }) => `${dataset.a}${dataset.p ?? ""}`)
      .join("|");

  const presses: Presses = {
    "share:add": (payload, { control }) => {
      if (control.matches(".shpick") && !list.allow()) return DONE;
      const q = fields.shareField()?.value ?? payload.q ?? "";
      ui.shareTyped = true;
      fields.readyToShare();
      return { ...payload, q };
    },
    "share:undo": (payload) => (undo.allow() ? payload : DONE),
    "share:close": () => {
      timers.clear("shareq");
      return null;
    },
  };

  return {
    presses,
    /** Whether a press inside the sheet was meant for what stands there now. */
    allows(name: string, { control, event }: Press): boolean {
      if (!control.closest(".sharesheet")) return true;
      if (!event?.detail) {
        spot.reset();
        return true;
      }
      const isSame = spot.allow(event.clientX, event.clientY, rows());
      const acts = ONE_CLICK.has(name) && (name !== "share:add" || control.matches(".shpick"));
      return isSame || !acts;
    },
    afterDrawing(): void {
      const isOpen = root.querySelector(".sharesheet") !== null;
      if (!isOpen) spot.reset();
      undo.observe(all(".shundo").length > 0);
      const signature = [
        ...all(".shpick").map(({ dataset }) => dataset.p),
        ...all(".shline").map(({ textContent }) => textContent),
      ];
      list.observe(isOpen ? signature.join("|") : null);
    },
  };
}
