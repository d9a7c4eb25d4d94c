import { existsSync, statfsSync } from "node:fs";
import { dirname } from "node:path";

/** The bytes this user may still write on a folder's volume, or null when nobody can say. The folder may be yet to be made. */
export function freeBytes(folder: string): number | null {
  if (!folder) return null;
  let at = folder;
  while (!existsSync(at)) {
    const parent = dirname(at);
    if (parent === at) return null;
    at = parent;
  }
  try {
    const { bavail, bsize } = statfsSync(at);
    const free = bavail * bsize;
    return Number.isFinite(free) && free >= 0 ? free : null;
  } catch {
    return null;
  }
}
