export { type ApplicationOptions, startApplication } from "./start-application.ts";
export { startFailed } from "./start-failed.ts";
