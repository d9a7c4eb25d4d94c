import type { Clock } from "../../base/clock.ts";
import type { LogFields } from "../../base/log.ts";
import type { SpeakersLimits } from "../api/account-shapes.ts";
import type { Api } from "../api/api.ts";
import { codeOf } from "../api/api-error.ts";

const FRESH_MS = 10 * 60_000;
/** While the server can't be reached, its last word counts for so long. */
const FORGOTTEN_MS = 60 * 60_000;

type Deps = { api: Pick<Api, "getConfig">; clock: Clock; note(fields: LogFields): void };

/** Whether the server tells voices apart, and in what recordings. Without it no meeting keeps a whole recording. */
export function createSpeakersOffer({ api, clock, note }: Deps) {
  /** Null: the server takes no recordings. Undefined: it has not been heard of. */
  let limits: SpeakersLimits | null | undefined;
  let readAt = 0;
  let flight: Promise<void> | undefined;

  async function read(): Promise<void> {
    try {
      limits = (await api.getConfig()).speakers;
      readAt = clock.now();
    } catch (error) {
      note({ state: "config_failed", code: codeOf(error).slice(0, 24) });
      if (clock.now() - readAt > FORGOTTEN_MS) limits = undefined;
    }
  }

  return {
    async refresh(): Promise<SpeakersLimits | null | undefined> {
      const isFresh = limits !== undefined && clock.now() - readAt < FRESH_MS;
      if (!isFresh) {
        flight ??= read().finally(() => {
          flight = undefined;
        });
        await flight;
      }
      return limits;
    },
    /** Also while nobody knows: a recording that turns out to be useless costs less than one that was never made. */
    wanted: () => limits !== null,
  };
}
