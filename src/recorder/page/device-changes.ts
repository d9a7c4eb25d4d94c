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
    /** Gives a function that tells whether there was a change since it was last asked. */
    follow() {
      let seen = count;
      return () => {
        const isNews = seen !== count;
        seen = count;
        return isNews;
      };
    },
  };
}

export type DeviceChanges = ReturnType<typeof createDeviceChanges>;
