import { systemClock } from "../../base/clock.ts";
import { askSystem } from "./ask-system.ts";

/** The list of devices is there at once, or it may as well be asked for again. */
export const LIST_MS = 2000;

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
    /** Gives a function that looks into each change once: again, until the system has answered. */
    follow() {
      let seen = count;
      let isLooking = false;
      return async (look: () => Promise<void>): Promise<void> => {
        if (seen === count || isLooking) return;
        const upTo = count;
        isLooking = true;
        const looked = look().then(() => {
          seen = Math.max(seen, upTo);
        });
        await askSystem(looked, LIST_MS).catch(() => {});
        isLooking = false;
      };
    },
  };
}

export type DeviceChanges = ReturnType<typeof createDeviceChanges>;
