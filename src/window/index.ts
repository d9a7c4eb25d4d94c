export { type ActionResult, type Controller, createController } from "./controller.ts";
export type { WindowDeps } from "./deps.ts";
export { createExporter } from "./export-minutes.ts";
export { createAppWindow } from "./make-window.ts";
export { createWindowLife } from "./window-life.ts";
