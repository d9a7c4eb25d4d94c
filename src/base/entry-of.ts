/** What a table holds under a key that came from elsewhere, and may name nothing in it. */
export const entryOf = <Entry>(table: Readonly<Record<string, Entry>>, key = ""): Entry | undefined =>
  Object.hasOwn(table, key) ? table[key] : undefined;
