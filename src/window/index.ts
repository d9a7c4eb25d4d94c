export { createAppWindow } from "./make-window.ts";
