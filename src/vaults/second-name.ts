/** How services that sync a folder name the second of two files that computers have written at once. */
const SECOND = /(?: \([^()]*conflict[^()]*\)|\.sync-conflict-[\w-]+)+$/i;

/** A note's name, without its ending and without what such a service has added. */
export const withoutConflict = (name: string): string => name.replace(SECOND, "");
