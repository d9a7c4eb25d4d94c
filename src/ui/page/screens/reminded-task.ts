import { byData, focusOn, type Page } from "../page.ts";

/** Scrolls to the task whose reminder was clicked, once for each click: the task may stand far down the list. */
export function createRemindedTask({ root, state }: Pick<Page, "root" | "state">) {
  let lastClick = 0;
  return {
    afterDrawing(): void {
      const { view, home } = state() ?? {};
      const { seq = 0, focus = null } = home?.upcoming ?? {};
      if (view !== "home" || seq === lastClick) return;
      lastClick = seq;
      const row = focus && byData(root, "item", `ot-${focus}`);
      if (!row) return;
      row.scrollIntoView({ block: "center" });
      focusOn(row.querySelector(".tick"));
    },
  };
}
