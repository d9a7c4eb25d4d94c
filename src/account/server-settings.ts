import type { AppConfig, ServerSettings } from "../app/index.ts";

export type ServerRecord = ReturnType<typeof serverRecord>;

/** What the account keeps in the settings of this computer. */
export function serverRecord(cfg: Pick<AppConfig, "server">, saveCfg: () => void) {
  const get = (): ServerSettings => cfg.server;
  return {
    get,
    /** Undefined takes the key away. */
    set<Key extends keyof ServerSettings>(key: Key, value: ServerSettings[Key] | undefined): void {
      const { [key]: before, ...others } = get();
      if (before === value) return;
      cfg.server = value === undefined ? others : { ...others, [key]: value };
      saveCfg();
    },
  };
}
