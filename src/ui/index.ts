export type { OverlayView } from "./page/shown.ts";
