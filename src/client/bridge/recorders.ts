import type { MeetingRecord } from "../../record/index.ts";
import type { Device } from "../api/account-shapes.ts";
import type { Api } from "../api/api.ts";

const COMPUTERS = ["macos", "windows"];

/**
 * Tells which meetings of the account bring their folder of documents along. Another computer writes one, which a shared
 * drive carries here; a phone writes none, so this computer must.
 */
export function createRecorders(api: Pick<Api, "listDevices">) {
  let devices: Device[] = [];
  return {
    async read(): Promise<void> {
      devices = await api.listDevices().catch(() => devices);
    },
    /** A device that the account no longer knows counts as a computer. */
    bringsFolder({ server }: MeetingRecord): boolean {
      const device = devices.find(({ id }) => id === server?.device);
      return !device || (!device.current && COMPUTERS.includes(device.platform));
    },
  };
}

export type Recorders = ReturnType<typeof createRecorders>;
