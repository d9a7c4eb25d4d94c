import { homedir, userInfo } from "node:os";

/**
 * A text without what could tell who somebody is: home folders, account names in paths, e-mail addresses. For
 * many texts, read the home folders once and hand them in: the system takes its time to name them.
 */
export function scrub(value: unknown, max = 120, homes = homeFolders()): string {
  let text = String(value ?? "").replace(/[\u0000-\u001f\u007f]+/g, " ");
  for (const home of homes) text = text.replaceAll(home, "~");
  return (
    text
      // Begun only where a word begins: begun at every letter, a long text would take its length squared.
      .replace(/(?<![^\s@])[^\s@]+@[^\s@]+\.[^\s@]+/g, "[email]")
      .replace(/\/Users\/[^/\s]+/g, "/Users/~")
      .replace(/C:\\Users\\[^\\\s]+/gi, "C:\\Users\\~")
      .trim()
      .slice(0, max)
  );
}

/** The account's home folder and the environment's may differ; a path can begin with either. */
export function homeFolders(): string[] {
  const homes = [homedir()];
  try {
    homes.unshift(userInfo().homedir);
  } catch {
    // An account without a record of its own has only the environment's.
  }
  return [...new Set(homes)].filter((home) => home.length > 3);
}
