export type Memory = ReturnType<typeof createMemory>;

/** What the page remembers between its runs ("local") or until the window closes ("session"). */
export function createMemory(kind: "local" | "session") {
  // Reaching for the storage may itself be refused; the page then remembers nothing.
  const storage = (): Storage => (kind === "local" ? localStorage : sessionStorage);
  return {
    read(key: string): string | null {
      try {
        return storage().getItem(`qv.${key}`);
      } catch {
        return null;
      }
    },
    /** Null forgets it. */
    write(key: string, value: string | null): void {
      try {
        if (value === null) storage().removeItem(`qv.${key}`);
        else storage().setItem(`qv.${key}`, value);
      } catch {
        // The value stays in memory until the window closes.
      }
    },
  };
}
