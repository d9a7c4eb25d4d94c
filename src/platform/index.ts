export type { EngineStatus } from "./engine-status.ts";
export type {
  CompanionSwitches,
  EnginePaths,
  Platform,
  TrayDress,
  TrayImage,
  TrayImages,
} from "./platform.ts";
