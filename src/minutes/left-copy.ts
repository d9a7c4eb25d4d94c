import { lstatSync, readdirSync, rmdirSync, rmSync } from "node:fs";
import { join, relative } from "node:path";
import { attempt } from "../base/attempt.ts";

/**
 * A folder that was copied to another place, since it couldn't be moved: another volume, or on Windows a file in it that
 * is open. What is left of it goes once it can, as long as it is what was copied.
 */
export type LeftCopy = {
  copied: string;
  /** Each file below it with its size and time. */
  files: Record<string, string>;
};

export function leftCopy(folder: string): LeftCopy {
  const files = below(folder).filter(({ isFolder }) => !isFolder);
  return {
    copied: folder,
    files: Object.fromEntries(files.map(({ path }) => [relative(folder, path), markOf(path)])),
  };
}

/** A link counts as itself: what it leads to isn't below. */
function below(folder: string): { path: string; isFolder: boolean }[] {
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    const path = join(folder, entry.name);
    const isFolder = entry.isDirectory();
    return [{ path, isFolder }, ...(isFolder ? below(path) : [])];
  });
}

function markOf(file: string): string {
  const { size, mtimeMs } = lstatSync(file);
  return `${size} ${mtimeMs}`;
}

/** Removes what it can, and answers what is still to go. */
export function removeCopy({ copied, files }: LeftCopy): LeftCopy | undefined {
  const left = Object.entries(files).filter(([name, mark]) => {
    const file = join(copied, name);
    // Gone, or changed since: there is nothing of ours to remove.
    if (attempt(() => markOf(file)) !== mark) return false;
    return attempt(() => rmSync(file) ?? true) === undefined;
  });
  const folders = (attempt(() => below(copied)) ?? []).filter(({ isFolder }) => isFolder).reverse();
  for (const folder of [...folders.map(({ path }) => path), copied]) attempt(() => rmdirSync(folder));
  return left.length > 0 ? { copied, files: Object.fromEntries(left) } : undefined;
}
