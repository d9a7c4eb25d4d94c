import type { Clock } from "../../base/clock.ts";
import { singleFlight } from "../../base/single-flight.ts";
import type { TranscriptionInfo } from "../api/account-shapes.ts";
import type { Api } from "../api/api.ts";

const FRESH_MS = 600_000;
const RETRY_MS = 60_000;

/** Whether the server transcribes pieces of sound now, and how long ones. No piece ever waits for the answer. */
export function createServerInfo({ api, clock }: { api: Pick<Api, "getConfig">; clock: Pick<Clock, "now"> }) {
  let info: TranscriptionInfo | undefined;
  let answeredAt = 0;
  let failedAt: number | undefined;

  async function ask(): Promise<void> {
    const now = clock.now();
    const isDue = info ? now - answeredAt >= FRESH_MS : !failedAt || now - failedAt >= RETRY_MS;
    if (!isDue) return;
    try {
      info = (await api.getConfig()).serverTranscription;
      answeredAt = clock.now();
    } catch {
      failedAt = clock.now();
    }
  }

  return { get: () => info, refresh: singleFlight(ask) };
}
