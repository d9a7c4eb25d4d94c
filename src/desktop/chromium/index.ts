export { type ChromiumDesktop, type ChromiumOptions, createChromiumDesktop } from "./create.ts";
export type { Hand } from "./hand.ts";
