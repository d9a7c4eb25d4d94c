import { attempt } from "../../../base/attempt.ts";
import { boolean, readAs, tableOf } from "../../../base/shapes.ts";
import type { Memory } from "../memory.ts";
import type { Page } from "../page.ts";

/** A little longer than the style sheet takes to fold a group. */
const FOLD_MS = 260;

export type SettingsGroups = ReturnType<typeof createSettingsGroups>;

/** Which groups of the settings are open: kept until the window closes. */
export function createSettingsGroups(
  { root, ui, timers, render }: Pick<Page, "root" | "ui" | "timers" | "render">,
  memory: Memory,
) {
  const kept = memory.read("setOpen");
  if (kept)
    ui.setOpen = readAs(
      attempt(() => JSON.parse(kept)),
      tableOf(boolean),
    );

  function set(key: string, open: boolean): void {
    ui.setOpen = { ...ui.setOpen, [key]: open };
    memory.write("setOpen", JSON.stringify(ui.setOpen));
  }

  return {
    set,
    toggle(key: string, control: HTMLElement): void {
      const group = control.closest<HTMLElement>("[data-group]");
      if (!group) return;
      set(key, group.dataset.open !== "true");
      // The group itself stays on the page, so its height plays from one value to the other.
      if (!ui.reduce) group.classList.add("anim");
      render();
      timers.set("fold", FOLD_MS, () => {
        for (const moved of root.querySelectorAll(".scard.anim")) {
          moved.classList.remove("anim");
          // A window that draws no frames would stay at the first one.
          for (const motion of moved.querySelector(".sgbody")?.getAnimations() ?? []) motion.finish();
        }
      });
    },
  };
}
