export { type ActionResult, type Controller, createController } from "./controller.ts";
export type { WindowDeps } from "./deps.ts";
export { createAppWindow } from "./make-window.ts";
export { createExporter } from "./minutes/export-minutes.ts";
export { createWindowLife } from "./window-life.ts";
