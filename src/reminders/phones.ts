import type { Clock } from "../base/clock.ts";
import type { Device } from "../client/index.ts";

const PHONES = ["ios", "iphone", "ipad", "ipados", "android"];
/** A phone that was sold, or has lost the application, stays in the account's list and rings no more. */
const GONE_MS = 14 * 24 * 3_600_000;
/** The account's devices are not read anew for each reminder. */
const KNOWN_FOR_MS = 6 * 3_600_000;

type PhonesDeps = {
  clock: Clock;
  devices(): Promise<Pick<Device, "platform" | "lastSeenAt">[]>;
  /** What was last known; null: nothing. */
  last(): boolean | null;
  learned(hasPhone: boolean): void;
};

/**
 * Answers whether the account has a phone: that one rings then, and most reminders of this computer make no sound. Null: not
 * known.
 */
export function createPhoneCheck({ clock, devices, last, learned }: PhonesDeps) {
  let readAt = Number.NEGATIVE_INFINITY;

  return async (): Promise<boolean | null> => {
    if (last() !== null && clock.now() - readAt < KNOWN_FOR_MS) return last();
    try {
      const all = await devices();
      readAt = clock.now();
      const isGone = (seenAt: string | null | undefined) => readAt - Date.parse(seenAt ?? "") > GONE_MS;
      learned(
        all.some(
          ({ platform, lastSeenAt }) => PHONES.includes(platform.toLowerCase()) && !isGone(lastSeenAt),
        ),
      );
    } catch {
      // The last answer holds, and the next reminder asks again.
    }
    return last();
  };
}
