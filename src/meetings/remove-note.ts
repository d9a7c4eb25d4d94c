import type { MeetingRecord } from "../record/index.ts";
import type { Meetings } from "./meetings.ts";

/** Takes a meeting's note out of the owner's vault, where there is one that can be reached. */
export const removeNote = (store: Pick<Meetings, "vault">, meeting: MeetingRecord): Promise<unknown> =>
  Promise.resolve(store.vault.vaultRemove?.(meeting)).catch(() => undefined);
