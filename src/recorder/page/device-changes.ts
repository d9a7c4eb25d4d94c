import { systemClock } from "../../base/clock.ts";

/** Hears that a microphone or a headset has come or gone. */
export function createDeviceChanges() {
  let count = 0;
  let at = Number.NEGATIVE_INFINITY;
  navigator.mediaDevices.addEventListener("devicechange", () => {
    count++;
    at = systemClock.awake();
  });
  return {
    count: () => count,
    isRecent: () => systemClock.awake() - at < 5000,
    /** Gives a function that says whether a device has come or gone since its last call. */
    follow() {
      let seen = count;
      return (): boolean => {
        const isNew = seen !== count;
        seen = count;
        return isNew;
      };
    },
  };
}

export type DeviceChanges = ReturnType<typeof createDeviceChanges>;
