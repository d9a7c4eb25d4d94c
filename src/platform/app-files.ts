import { existsSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";

/**
 * The files that lie beside the code and are read at run time, by their path in the app folder. The sources and the
 * built application hold them at the same places; a build copies them byte for byte, since scripts are digested.
 */
export const APP_FILES = {
  brand: "brand.json",
  packageMetadata: "package.json",
  speechPackage: "src/platform/assets.json",
  scriptDigests: "src/platform/win32-hashes.json",
  callRules: "src/call-rules.json",
  callRulesWindows: "src/platform/win32/call-rules.json",
  trayTemplate: "assets/trayTemplate.png",
  trayTemplateLarge: "assets/trayTemplate@2x.png",
  trayWindows: "build/icons/tray.png",
  trayWindowsLarge: "build/icons/tray@2x.png",
  windowsCompanions: "helper/win",
} as const;

/** The folder that holds brand.json, `src`, `assets` and the rest: the repository, or the built application. */
export function appFolder(): string {
  let folder = dirname(fileURLToPath(import.meta.url));
  while (!existsSync(join(folder, APP_FILES.brand))) {
    const parent = dirname(folder);
    if (parent === folder)
      throw new Error("brand.json is missing: this copy of the application is not whole.");
    folder = parent;
  }
  return folder;
}

export function appFile(file: keyof typeof APP_FILES, folder = appFolder()): string {
  return join(folder, APP_FILES[file]);
}
