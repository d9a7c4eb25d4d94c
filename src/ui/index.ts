export type { OverlayView } from "./page/shown.ts";
export * from "./state/index.ts";
