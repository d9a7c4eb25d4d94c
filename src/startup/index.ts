export { type ApplicationOptions, startApplication } from "./start-application.ts";
