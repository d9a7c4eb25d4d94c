export type { AnalyticsSettings, AppConfig, ServerSettings, WindowsCompanions } from "./app-config.ts";
export { createAppLog, logFile } from "./app-log.ts";
