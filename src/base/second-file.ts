/**
 * Services that sync folders keep both files where two computers have written one at once, and give the second a name of its
 * own. Names stand here without their endings.
 */
const CONFLICT = /(?: \([^()]*conflict[^()]*\)|\.sync-conflict-[\w-]+)+$/i;
/** Many only add the computer's name or a number, as people do with a version that they want to keep. */
const ADDED = /^(?:-\S+| \d+| \(\d+\)|.*conflict.*)$/i;

/** The first one's name, where this one says clearly that it is the second; else the name as it is. */
export const withoutConflict = (name: string): string => name.replace(CONFLICT, "");

/** Whether it may be the second beside that first one. What it says has to tell the rest. */
export const maybeSecondOf = (first: string, name: string): boolean =>
  name.startsWith(first) && ADDED.test(name.slice(first.length));
