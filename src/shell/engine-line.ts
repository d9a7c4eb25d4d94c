import type { EngineStatus } from "../platform/index.ts";

/** Decides which changes of the speech package are worth a new tray menu: a new state, and each 5 % of a download. */
export function createEngineLine(rebuildTray: () => void) {
  let shown = "";
  return ({ state, pct }: EngineStatus): void => {
    const isNews =
      state !== shown &&
      (shown === "" ||
        state === "ready" ||
        state === "no-space" ||
        state === "missing" ||
        state === "broken");
    if (isNews) shown = state;
    if (isNews || (state === "downloading" && pct % 5 === 0)) rebuildTray();
  };
}
