import { type Meetings, withRecords } from "../meetings/index.ts";

/** Tells how the note of a meeting is called now: a link to it in another note would lead nowhere after a new title. */
export const noteNames =
  (store: Meetings) =>
  (id: string): string | undefined =>
    withRecords(store, [id], ([meeting]) => meeting?.vaultNote?.file.replace(/\.md$/, ""));
