export { createPackagedDesktop, type Shell } from "./create.ts";
