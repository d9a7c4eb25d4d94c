import { attempt } from "../../base/attempt.ts";
import { systemClock } from "../../base/clock.ts";
import { startWindow } from "./start-window.ts";
import type { WindowBridge } from "./window-channels.ts";

/* The script of the app window's page. */

const { ui } = window as unknown as { ui?: WindowBridge };

startWindow({
  root: document.getElementById("app")!,
  clock: systemClock,
  bridge: ui,
  motion: attempt(() => matchMedia("(prefers-reduced-motion: reduce)")),
});
