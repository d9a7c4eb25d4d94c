import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join } from "node:path";

const GIVEN_UP_MS = 15 * 60_000;

/** Outside the work tree, so that a fresh clone finds what an earlier one made. */
function cacheFolder(): string {
  const home = homedir();
  const usual =
    process.platform === "darwin"
      ? join(home, "Library/Caches")
      : process.platform === "win32"
        ? (process.env.LOCALAPPDATA ?? join(home, "AppData/Local"))
        : join(home, ".cache");
  return join(process.env.XDG_CACHE_HOME || usual, "quorvane-dev");
}

/**
 * The path of something in the cache that takes time to make. It is made once, however many processes ask for
 * it at the same time, and stands there whole or not at all.
 */
export async function madeOnce(name: string, make: (draft: string) => void): Promise<string> {
  const path = join(cacheFolder(), name);
  const lock = `${path}.lock`;
  mkdirSync(dirname(path), { recursive: true });
  while (!existsSync(path)) {
    if (!take(lock)) {
      await new Promise((done) => setTimeout(done, 200));
      continue;
    }
    const draft = `${path}.${process.pid}`;
    try {
      if (!existsSync(path)) {
        make(draft);
        renameSync(draft, path);
      }
    } finally {
      rmSync(draft, { recursive: true, force: true });
      rmSync(lock, { force: true });
    }
  }
  return path;
}

function take(lock: string): boolean {
  try {
    writeFileSync(lock, String(process.pid), { flag: "wx" });
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    if (isAbandoned(lock)) rmSync(lock, { force: true });
    return false;
  }
}

function isAbandoned(lock: string): boolean {
  try {
    if (Date.now() - statSync(lock).mtimeMs > GIVEN_UP_MS) return true;
    const owner = Number(readFileSync(lock, "utf8"));
    if (owner > 0) process.kill(owner, 0);
    return false;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "ESRCH";
  }
}
