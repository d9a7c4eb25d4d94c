export type { OverlayView } from "./page/shown.ts";
export * from "./state/index.ts";
export { meetingHtml } from "./views/minutes.ts";
export { namesView } from "./views/speakers.ts";
