import type { Device } from "../../client/index.ts";
import type { Takes, WindowContext } from "../context.ts";
import { need, unlessGone } from "../notices.ts";

export type Devices = {
  actions: Takes<"device:revoke">;
  forget(): void;
  /** The devices as last read. */
  devices(): Device[];
  loadDevices(): Promise<void>;
  /** Reads the devices again, unless that has just been done. A failure shows nowhere. */
  quietDevices(): Promise<void>;
};

const FRESH_MS = 60_000;

/** The devices on which the account is signed in. The settings list them, and can sign each of them out. */
export function createDevices(context: WindowContext): Devices {
  const { client, clock } = context;
  const { api } = client;
  let devices: Device[] = [];
  let readAt = Number.NEGATIVE_INFINITY;

  async function read(): Promise<void> {
    devices = await api.listDevices();
  }

  async function loadDevices(): Promise<void> {
    await read().catch(context.fail);
  }

  return {
    actions: {
      async "device:revoke"(payload) {
        need(payload, "deviceId");
        await api.revokeDevice(String(payload.deviceId)).catch(unlessGone);
        await loadDevices();
      },
    },
    devices: () => devices,
    loadDevices,
    async quietDevices() {
      if (devices.length > 0 && clock.now() - readAt < FRESH_MS) return;
      readAt = clock.now();
      await read().catch(() => {});
    },
    forget() {
      devices = [];
    },
  };
}
