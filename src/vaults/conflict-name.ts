/** What sync services add to the name of a conflicted copy: the second of two files that computers have written at once. */
const CONFLICT = /(?: \([^()]*conflict[^()]*\)|\.sync-conflict-[\w-]+)+$/i;

/** The name of the note that a file is, or is a conflicted copy of; both without ".md". */
export const withoutConflict = (name: string): string => name.replace(CONFLICT, "");
