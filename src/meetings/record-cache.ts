import type { MeetingRecord } from "../record/index.ts";

/**
 * All code shares one record of a meeting, as long as any of it uses the record. Over the years there are thousands, which
 * would fill the memory: of meetings at rest the cache keeps weak references. `mustStay`: the record's file may be older.
 */
export function createRecordCache(mustStay: (meeting: MeetingRecord) => boolean) {
  const records = new Map<string, MeetingRecord | WeakRef<MeetingRecord>>();
  const recordIn = (entry: MeetingRecord | WeakRef<MeetingRecord> | undefined) =>
    entry instanceof WeakRef ? entry.deref() : entry;
  const gone = new FinalizationRegistry<string>((id) => {
    if (!recordIn(records.get(id))) records.delete(id);
  });

  return {
    get: (id: string): MeetingRecord | undefined => recordIn(records.get(id)),
    set(id: string, meeting: MeetingRecord): void {
      const known = records.get(id);
      if (mustStay(meeting)) records.set(id, meeting);
      else if (!(known instanceof WeakRef) || known.deref() !== meeting) {
        records.set(id, new WeakRef(meeting));
        gone.register(meeting, id);
      }
    },
    /** Holds a record until the answer is called. Even a weak reference would keep it until the end of the turn. */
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
