/** The entry of a table under a key from outside; undefined where it has none, also under a name such as "constructor". */
export const entryOf = <Entry>(table: Readonly<Record<string, Entry>>, key = ""): Entry | undefined =>
  Object.hasOwn(table, key) ? table[key] : undefined;
