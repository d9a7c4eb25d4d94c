import type { Clock } from "../../base/clock.ts";
import { singleFlight } from "../../base/single-flight.ts";
import type { Api } from "../api/api.ts";
import { atLeast0 } from "../mapping/field-rules.ts";

type TranscriptionInfo = {
  available: boolean;
  /** The server tells Arabic from English by itself, piece by piece. */
  autoLanguage: boolean;
  /** 0: no limit. */
  maxBytes: number;
  maxSeconds: number;
};

const FRESH_MS = 600_000;
const RETRY_MS = 60_000;

/** What the server says of its transcription. No piece ever waits for it. */
export function createServerInfo({ api, clock }: { api: Pick<Api, "getConfig">; clock: Pick<Clock, "now"> }) {
  let info: TranscriptionInfo | undefined;
  let answeredAt = 0;
  let failedAt: number | undefined;

  async function ask(): Promise<void> {
    const now = clock.now();
    const isDue = info ? now - answeredAt >= FRESH_MS : !failedAt || now - failedAt >= RETRY_MS;
    if (!isDue) return;
    try {
      const given = (await api.getConfig()).serverTranscription;
      info = {
        available: given?.available === true,
        autoLanguage: given?.autoLanguage === true,
        maxBytes: atLeast0(given?.maxBytes),
        maxSeconds: atLeast0(given?.maxSeconds),
      };
      answeredAt = clock.now();
    } catch {
      failedAt = clock.now();
    }
  }

  return { get: () => info, refresh: singleFlight(ask) };
}
