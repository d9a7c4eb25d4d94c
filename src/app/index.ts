export type {
  AnalyticsSettings,
  AppConfig,
  ServerSettings,
  WritingSent,
} from "./app-config.ts";
export { createAppLog, logFile } from "./app-log.ts";
export { template as applicationMenu } from "./application-menu.ts";
export * as codeWatch from "./code-watch.ts";
export { type CompanionGuard, createCompanionGuard } from "./companion-guard.ts";
export * as deepLinks from "./deep-links.ts";
export { createFirstRun } from "./first-run.ts";
export * as language from "./language.ts";
export { type Brand, type PackageMetadata, readBrand, readPackageMetadata } from "./product.ts";
export { crashReport, createRunState, rendererReport } from "./run-marker.ts";
export { openSettings, settingsFolder } from "./settings.ts";
