import type { Meetings } from "../meetings.ts";

/** Waits until the store has no end-of-meeting work left; one link may append the next. */
export async function ended(store: Meetings): Promise<void> {
  for (let seen: Promise<void> | undefined; seen !== store.queue; ) {
    seen = store.queue;
    await seen;
  }
}
