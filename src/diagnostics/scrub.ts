import { homedir, userInfo } from "node:os";

/** A text without what could tell who somebody is: home folders, account names in paths, e-mail addresses. */
export function scrub(value: unknown, max = 120): string {
  let text = String(value ?? "").replace(/[\u0000-\u001f\u007f]+/g, " ");
  for (const home of homeFolders()) text = text.replaceAll(home, "~");
  // Searching a long text without any "@" for an address would take its length squared.
  if (text.includes("@")) text = text.replace(/[^\s@]+@[^\s@]+\.[^\s@]+/g, "[email]");
  return text
    .replace(/\/Users\/[^/\s]+/g, "/Users/~")
    .replace(/C:\\Users\\[^\\\s]+/gi, "C:\\Users\\~")
    .trim()
    .slice(0, max);
}

/** The account's home folder and the environment's may differ; a path can begin with either. */
function homeFolders(): Set<string> {
  const homes = [homedir()];
  try {
    homes.unshift(userInfo().homedir);
  } catch {
    // An account without a record of its own has only the environment's.
  }
  return new Set(homes.filter((home) => home.length > 3));
}
