import type { EngineStatus } from "../platform/index.ts";

/** The window shows every change of the speech package; the tray a new state, and each 5 % of a download. */
export function createEngineLine(show: { rebuildTray(): void; refreshWindow(): void }) {
  let shown = "";
  return ({ state, pct }: EngineStatus): void => {
    show.refreshWindow();
    const isNews =
      state !== shown &&
      (shown === "" ||
        state === "ready" ||
        state === "no-space" ||
        state === "missing" ||
        state === "broken");
    if (isNews) shown = state;
    if (isNews || (state === "downloading" && pct % 5 === 0)) show.rebuildTray();
  };
}
