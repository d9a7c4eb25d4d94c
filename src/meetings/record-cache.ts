import type { MeetingRecord } from "../record/index.ts";

/**
 * Everybody shares one record of a meeting, as long as somebody holds it. Over the years there are thousands, and those
 * at rest would fill the memory: of them the cache only knows where they are. `mustStay` tells what their files lack.
 */
export function createRecordCache(mustStay: (meeting: MeetingRecord) => boolean) {
  const records = new Map<string, MeetingRecord | WeakRef<MeetingRecord>>();
  const held = (entry: MeetingRecord | WeakRef<MeetingRecord> | undefined) =>
    entry instanceof WeakRef ? entry.deref() : entry;
  const gone = new FinalizationRegistry<string>((id) => {
    if (!held(records.get(id))) records.delete(id);
  });

  return {
    get: (id: string): MeetingRecord | undefined => held(records.get(id)),
    set(id: string, meeting: MeetingRecord): void {
      if (mustStay(meeting)) records.set(id, meeting);
      else if (records.get(id) === meeting || held(records.get(id)) !== meeting) {
        records.set(id, new WeakRef(meeting));
        gone.register(meeting, id);
      }
    },
    /** Holds one for a moment; the answer lets go of it. Even a weak reference would keep it until the turn is over. */
    lend(id: string, meeting: MeetingRecord): () => void {
      records.set(id, meeting);
      return () => {
        if (records.get(id) === meeting && !mustStay(meeting)) records.delete(id);
      };
    },
    delete: (id: string): boolean => records.delete(id),
    clear: (): void => records.clear(),
    /** The first that fits of those that may differ from their files. */
    find(fits: (meeting: MeetingRecord) => boolean): MeetingRecord | undefined {
      for (const entry of records.values()) if (!(entry instanceof WeakRef) && fits(entry)) return entry;
      return undefined;
    },
  };
}
