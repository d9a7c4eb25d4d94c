export type { AppWindow } from "./app-window.ts";
export { createServerMode, type ServerMode } from "./server-mode.ts";
