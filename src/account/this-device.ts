import { randomUUID } from "node:crypto";
import type { DeviceBody } from "../client/index.ts";
import type { Platform } from "../platform/index.ts";
import { deviceName, macModel, stableDeviceId } from "./device-id.ts";
import type { ServerRecord } from "./server-settings.ts";

/** This computer as the account knows it. Its id stays: tokens, and a guest's one free meeting, hang on it. */
export function thisDevice(platform: Platform["id"], settings: ServerRecord): Omit<DeviceBody, "appVersion"> {
  const saved = settings.get().deviceId;
  const id = saved?.length === 36 ? saved : (stableDeviceId(platform) ?? randomUUID());
  settings.set("deviceId", id);
  return {
    id,
    name: deviceName(platform, platform === "darwin" ? macModel() : ""),
    platform: platform === "win32" ? "windows" : "macos",
  };
}
