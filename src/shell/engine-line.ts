import type { EngineStatus } from "../platform/index.ts";

/** The window shows every change of the speech package; the tray a new state, and each 5 % of a download. */
export function createEngineLine(show: { rebuildTray(): void; refreshWindow(): void }) {
  let shown = "";
  return ({ state, pct }: EngineStatus): void => {
    show.refreshWindow();
    const line = state === "downloading" ? `${state} ${Math.floor(pct / 5)}` : state;
    if (line !== shown) show.rebuildTray();
    shown = line;
  };
}
