import type { Memory } from "../memory.ts";
import { focusOn, type Page } from "../page.ts";

export type Sidebar = ReturnType<typeof createSidebar>;

/** Folds the sidebar to a rail of icons and back, also for the next window. */
export function createSidebar({ root, ui, render }: Page, memory: Memory) {
  return {
    toggle(): void {
      ui.sideMin = !ui.sideMin;
      memory.write("sideMin", ui.sideMin ? "1" : null);
      render();
      focusOn(root.querySelector(".sidetog"));
    },
  };
}
