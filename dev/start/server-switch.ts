import { openSettings } from "../../src/app/index.ts";
import { platform } from "../../src/platform/index.ts";

/**
 * Whether the application is to work with the maker's server: as the Developer menu's switch was left, at first with
 * it. No variable may say so, or the switch would do nothing.
 */
export function serverSwitch(settingsFolder: string, isOff?: boolean): boolean {
  const { cfg, saveCfg } = openSettings({
    folder: settingsFolder,
    meetingsDir: platform.meetingsDirDefault(),
    logError: console.error,
    rebuildMenu() {},
  });
  const { enabled = true } = cfg.server;
  const isOn = enabled && !isOff;
  if (cfg.server.enabled === isOn) return isOn;
  cfg.server = { ...cfg.server, enabled: isOn };
  saveCfg();
  return isOn;
}
