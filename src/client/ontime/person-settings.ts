import type { LogEvent } from "../../base/log.ts";
import { DEFAULT_SETTINGS, settingsPatch } from "../answers/reminders.ts";
import type { Api } from "../api/api.ts";
import type { PersonSettings, ReminderSettings } from "../api/reminder-shapes.ts";
import { isUnknown, shortCode } from "./failure-code.ts";
import type { Diag } from "./ontime-file.ts";

export type SetSettings = { ok: true; settings: PersonSettings } | { ok: false; code: string };

type PersonSettingsDeps = {
  api: Pick<Api, "getSettings" | "patchSettings">;
  log: LogEvent;
  diag: Diag;
  /** The confirmed settings must be saved. */
  save(): void;
  /** The shown settings may have changed. */
  changed(): void;
  /** Reads the list, which carries the settings too: all that an older server offers. */
  refresh(): Promise<unknown>;
};

/**
 * The person's own reminder settings. A change shows at once; one that the server doesn't take is undone and said,
 * never queued.
 */
export function createPersonSettings({ api, log, diag, save, changed, refresh }: PersonSettingsDeps) {
  let confirmed = DEFAULT_SETTINGS;
  /** Laid over the confirmed ones until the server has answered the latest change. */
  let onTheWay: Partial<ReminderSettings> = {};
  let latest = 0;

  const shown = (): PersonSettings => ({ ...confirmed, ...onTheWay });

  function take(settings: PersonSettings): void {
    // A slow answer may tell of the time before a later change.
    const isOld = Date.parse(settings.updatedAt ?? "") < Date.parse(confirmed.updatedAt ?? "");
    if (!isOld) {
      confirmed = settings;
      save();
    }
    changed();
  }

  return {
    shown,
    confirmed: () => confirmed,
    take,
    restore(saved: PersonSettings): void {
      confirmed = saved;
    },
    async set(change: Record<string, unknown>): Promise<SetSettings> {
      const patch = settingsPatch(change);
      if (Object.keys(patch).length === 0) return { ok: false, code: "bad_request" };
      const number = ++latest;
      onTheWay = { ...onTheWay, ...patch };
      changed();
      try {
        const settings = await api.patchSettings(patch);
        if (number === latest) onTheWay = {};
        take(settings);
        return { ok: true, settings: shown() };
      } catch (error) {
        if (number === latest) onTheWay = {};
        changed();
        const code = shortCode(error);
        diag("reminder.settings_failed", { code }, "warn");
        return { ok: false, code };
      }
    },
    /** Another device may have changed them. */
    async refresh(): Promise<PersonSettings> {
      try {
        take(await api.getSettings());
      } catch (error) {
        if (isUnknown(error)) await refresh().catch(() => undefined);
        else log("ontime-settings-read-failed", { code: shortCode(error) });
      }
      return shown();
    },
    clear(): void {
      confirmed = DEFAULT_SETTINGS;
      onTheWay = {};
      latest++;
    },
  };
}
