import type { MeetingRecord } from "../../record/index.ts";
import type { Device } from "../api/account-shapes.ts";
import type { Api } from "../api/api.ts";

const COMPUTERS = ["macos", "windows"];

/** What has recorded the account's meetings: only a computer has a folder for people, which may follow. */
export function createRecorders(api: Pick<Api, "listDevices">) {
  let devices: Device[] = [];
  return {
    async read(): Promise<void> {
      devices = await api.listDevices().catch(() => devices);
    },
    /** Another computer recorded it, or a device that the account knows no more. */
    bringsFolder({ server }: MeetingRecord): boolean {
      const device = devices.find(({ id }) => id === server?.device);
      return !device || (!device.current && COMPUTERS.includes(device.platform));
    },
  };
}

export type Recorders = ReturnType<typeof createRecorders>;
