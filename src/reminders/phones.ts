import type { Clock } from "../base/clock.ts";
import { within } from "../base/within.ts";
import type { Device } from "../client/index.ts";

const PHONES = ["ios", "iphone", "ipad", "ipados", "android"];
/** A phone that was sold, or has lost the application, stays in the account's list and rings no more. */
const GONE_MS = 14 * 24 * 3_600_000;
const KNOWN_FOR_MS = 6 * 3_600_000;
/** A reminder doesn't wait longer than this for a line that has stalled. */
const PATIENCE_MS = 3000;

type PhonesDeps = {
  clock: Clock;
  devices(): Promise<Pick<Device, "platform" | "lastSeenAt">[]>;
  /** What was last known; null: nothing. */
  last(): boolean | null;
  learned(hasPhone: boolean): void;
};

/** Whether the account has a phone, which then rings in place of this computer. */
export function createPhones({ clock, devices, last, learned }: PhonesDeps) {
  let readAt = Number.NEGATIVE_INFINITY;
  let reading: Promise<void> | undefined;
  let account = 0;

  async function read(): Promise<void> {
    const asked = account;
    const all = await devices();
    if (asked !== account) return;
    readAt = clock.now();
    const isGone = (seenAt: string | null | undefined) => readAt - Date.parse(seenAt ?? "") > GONE_MS;
    learned(
      all.some(
        ({ platform, lastSeenAt }) => PHONES.includes(String(platform).toLowerCase()) && !isGone(lastSeenAt),
      ),
    );
  }

  return {
    async known(): Promise<boolean | null> {
      if (last() !== null && clock.now() - readAt < KNOWN_FOR_MS) return last();
      reading ??= read().finally(() => {
        reading = undefined;
      });
      // Without an answer the last one holds, and the next reminder asks again.
      await within(clock, reading, PATIENCE_MS, "the devices").catch(() => {});
      return last();
    },
    /** Another account has other devices. */
    forget(): void {
      account++;
      readAt = Number.NEGATIVE_INFINITY;
      reading = undefined;
    },
  };
}
