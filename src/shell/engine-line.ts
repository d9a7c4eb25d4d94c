import type { EngineStatus } from "../platform/index.ts";

/** Shows how far the speech package is: the app window each change, the tray's menu a new state or 5 % more of a download. */
export function createEngineLine(show: { rebuildTray(): void; refreshWindow(): void }) {
  let shown = "";
  return ({ state, pct }: EngineStatus): void => {
    show.refreshWindow();
    const line = state === "downloading" ? `${state} ${Math.floor(pct / 5)}` : state;
    if (line !== shown) show.rebuildTray();
    shown = line;
  };
}
