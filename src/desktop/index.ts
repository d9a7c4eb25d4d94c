export type * from "./bridge.ts";
export type * from "./desktop.ts";
export type * from "./window.ts";
