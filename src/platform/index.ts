export { appFile, appFolder } from "./app-files.ts";
export { create as createPlatform, platform } from "./create.ts";
export { createEngine, type Engine } from "./engine.ts";
export type { EngineStatus } from "./engine-status.ts";
export { createPiEnv, type PiEnv } from "./pi-env.ts";
export type { EnginePaths, Platform, TrayDress } from "./platform.ts";
