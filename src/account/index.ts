export type { AppWindow } from "./app-window.ts";
export { createServerMode, type ServerMode } from "./server-mode.ts";
export { type ServerRecord, serverRecord } from "./server-settings.ts";
