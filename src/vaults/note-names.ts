import { type Meetings, withRecords } from "../meetings/index.ts";

/** The name that a meeting's note has now, for links to it: after a new title, the old name leads nowhere. */
export const noteNames =
  (store: Meetings) =>
  (id: string): string | undefined =>
    withRecords(store, [id], ([meeting]) => meeting?.vaultNote?.file.replace(/\.md$/, ""));
