export { createInstaller } from "./install.ts";
export { MANIFEST_URL, platformKeyOf } from "./manifest.ts";
export { nodeRunner } from "./run-program.ts";
export { createUpdater, type Updater, type UpdaterDeps } from "./updater.ts";
