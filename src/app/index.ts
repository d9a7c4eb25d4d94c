export type { AnalyticsSettings, AppConfig, ServerSettings, WindowsCompanions } from "./app-config.ts";
