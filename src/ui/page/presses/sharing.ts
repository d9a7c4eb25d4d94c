import type { Page } from "../page.ts";
import type { Fields } from "../screens/fields.ts";
import type { Presses } from "./press.ts";

/** Presses in the share sheet. Its field holds what was typed last; the drawn payload may be older. */
export function sharingPresses({ page, fields }: { page: Page; fields: Fields }): Presses {
  const { ui, timers } = page;
  return {
    "share:add": (payload) => {
      const q = fields.shareField()?.value ?? payload.q;
      ui.shareTyped = true;
      fields.readyToShare();
      return { ...payload, q };
    },
    "share:close": () => {
      timers.clear("shareq");
      return null;
    },
  };
}
