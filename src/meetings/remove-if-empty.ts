import { readdirSync, rmdirSync, rmSync } from "node:fs";
import { join } from "node:path";

/** The file manager leaves it in each folder that it shows. */
const FINDER = ".DS_Store";

/** Removes a folder in which nothing lies but files of ours. */
export function removeIfEmpty(folder: string, ownFiles: readonly string[] = []): boolean {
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
