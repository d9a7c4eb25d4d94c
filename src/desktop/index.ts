export type * from "./bridge.ts";
export { type ChromiumDesktop, type ChromiumOptions, createChromiumDesktop } from "./chromium/create.ts";
export type { Hand } from "./chromium/hand.ts";
export type * from "./desktop.ts";
export type * from "./window.ts";
