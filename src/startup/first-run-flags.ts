import type { AppConfig } from "../app/index.ts";

/** Where the first-run counters keep what this installation has reached. */
export function firstRunFlags(cfg: AppConfig, saveCfg: () => void) {
  type Flag = keyof NonNullable<AppConfig["server"]["firstRun"]>;
  return {
    get: (flag: Flag) => cfg.server.firstRun?.[flag],
    set(flag: Flag): void {
      cfg.server.firstRun = { ...cfg.server.firstRun, [flag]: true };
      saveCfg();
    },
  };
}
