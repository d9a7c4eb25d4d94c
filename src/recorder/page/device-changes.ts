import { systemClock } from "../../base/clock.ts";

/** Hears that a microphone or a headset has come or gone. */
export function createDeviceChanges() {
  let count = 0;
  let at = Number.NEGATIVE_INFINITY;
  navigator.mediaDevices.addEventListener("devicechange", () => {
    count++;
    at = systemClock.awake();
  });
  return { count: () => count, isRecent: () => systemClock.awake() - at < 5000 };
}

export type DeviceChanges = ReturnType<typeof createDeviceChanges>;
