import { isRecord } from "../../base/is-record.ts";
import type { LogEvent } from "../../base/log.ts";
import type { ReminderSettings } from "../api/account-shapes.ts";
import type { Api } from "../api/api.ts";
import { thisSession } from "../api/this-session.ts";
import { shortCode } from "./failure-code.ts";
import type { Diag } from "./ontime-file.ts";
import { DEFAULT_SETTINGS, type PersonSettings, settingsOf, settingsPatch } from "./reminder-rules.ts";

export type SetSettings = { ok: true; settings: PersonSettings } | { ok: false; code: string };

type PersonSettingsDeps = {
  api: Pick<Api, "generation" | "getSettings" | "patchSettings">;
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

  function take(given: unknown): void {
    const settings = settingsOf(given);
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
        const answer = await thisSession(api)(() => api.patchSettings(patch));
        if (number === latest) onTheWay = {};
        take(isRecord(answer.reminders) ? answer : { ...confirmed, ...patch });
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
        take(await thisSession(api)(() => api.getSettings()));
      } catch (error) {
        if ((error as { status?: number }).status === 404) await refresh().catch(() => undefined);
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
