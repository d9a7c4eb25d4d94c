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
    /** The answer tells whether there was a change since it was last called. */
    follow() {
      let seen = count;
      return () => seen !== (seen = count);
    },
  };
}

export type DeviceChanges = ReturnType<typeof createDeviceChanges>;
