import type { MeetingRecord } from "../../record/index.ts";
import type { Device } from "../api/account-shapes.ts";
import type { Api } from "../api/api.ts";

const FRESH_MS = 60 * 60_000;
const MINUTE_MS = 60_000;
const COMPUTERS = ["macos", "windows"];

/** What has recorded the account's meetings: only a computer has a folder for people, which may follow. */
export function createRecorders(api: Pick<Api, "generation" | "listDevices">) {
  let devices: Device[] | undefined;
  let readAt = Number.NEGATIVE_INFINITY;
  /** Whose devices they are: somebody else's say nothing of these meetings. */
  let session = api.generation;
  return {
    /** Reads them again now and then, and for a device that is new. */
    async read(now: number, wanted?: string | null): Promise<void> {
      if (session !== api.generation)
        [session, devices, readAt] = [api.generation, undefined, Number.NEGATIVE_INFINITY];
      const isNew = wanted && !devices?.some(({ id }) => id === wanted);
      if (now - readAt < (isNew ? MINUTE_MS : FRESH_MS)) return;
      devices = await api.listDevices().catch(() => devices);
      if (devices) readAt = now;
    },
    /** Another computer recorded it, or a device that the account knows no more. */
    bringsFolder({ server }: MeetingRecord): boolean {
      const device = devices?.find(({ id }) => id === server?.device);
      return !device || (!device.current && COMPUTERS.includes(device.platform));
    },
  };
}

export type Recorders = ReturnType<typeof createRecorders>;
