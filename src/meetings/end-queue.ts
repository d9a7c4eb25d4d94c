import { faultOf } from "../base/error-message.ts";
import type { Meetings } from "./meetings.ts";

/**
 * Appends one link to the store's chain of end-of-meeting work: links run one at a time, in the order they were
 * asked for, and the failure of one never reaches the next.
 */
export function queueEndWork(store: Meetings, link: () => unknown): void {
  store.queue = store.queue
    .then(link)
    .then(() => {})
    .catch((error) => {
      store.options.log({ ev: "meeting-end-work-failed", error: faultOf(error, 120) });
    });
}
