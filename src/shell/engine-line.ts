import type { EngineStatus } from "../platform/index.ts";

/** Shows how far the speech package is: the window every change, the tray a new state, and each 5 % of a download. */
export function createEngineLine(show: { rebuildTray(): void; refreshWindow(): void }) {
  let shown = "";
  return ({ state, pct }: EngineStatus): void => {
    show.refreshWindow();
    const line = state === "downloading" ? `${state} ${Math.floor(pct / 5)}` : state;
    if (line !== shown) show.rebuildTray();
    shown = line;
  };
}
