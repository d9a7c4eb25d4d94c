import { faultOf } from "../base/error-message.ts";
import { inSteps } from "../base/steps.ts";
import { type Meetings, withRecords } from "../meetings/index.ts";
import type { MeetingRecord } from "../record/index.ts";

/**
 * Writes the note of every finished meeting into its vault, and nothing else of the meeting: when the vaults are first
 * built, and from the Developer menu. Answers how many were written.
 */
export async function syncVaults(store: Meetings): Promise<number> {
  const { vaultSync, deferRebuilds } = store.vault;
  if (!vaultSync) return 0;
  let written = 0;
  function sync(meeting: MeetingRecord): void {
    const { id, vaultNote: before } = meeting;
    try {
      const note = vaultSync!(meeting);
      if (!note) return;
      written++;
      if (note.vault === before?.vault && note.file === before.file) return;
      meeting.vaultNote = note;
      store.saveQuietly(meeting);
    } catch (error) {
      store.options.log({ ev: "vault-sync-failed", id, error: faultOf(error, 120) });
    }
  }
  const goOn = deferRebuilds?.();
  const finished = store.list().filter(({ status, summary }) => status === "done" && summary);
  await inSteps(finished, ({ id }) => withRecords(store, [id], (meetings) => meetings.forEach(sync)));
  goOn?.();
  return written;
}
