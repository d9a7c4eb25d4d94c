import { readdirSync, rmdirSync, rmSync } from "node:fs";
import { join } from "node:path";

/** The file manager's own; nobody misses it. */
const FINDER = ".DS_Store";

/** Removes a folder that holds nothing but the given files. */
export function removeUnlessKept(folder: string, ownFiles: readonly string[] = []): boolean {
  try {
    const own = [...ownFiles, FINDER];
    const names = readdirSync(folder);
    if (!names.every((name) => own.includes(name))) return false;
    for (const name of names) rmSync(join(folder, name));
    rmdirSync(folder);
    return true;
  } catch {
    return false;
  }
}
