import {
  cpSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  rmSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { attempt } from "../base/attempt.ts";
import { errorCodeOf } from "../base/error-message.ts";
import { isSamePlace } from "../base/is-same-place.ts";
import { placeBeside } from "../base/keep-theirs.ts";
import { type Listed, ourFiles } from "./our-files.ts";

/** How Windows refuses to move a folder while a file in it is open. */
const OPEN = ["EPERM", "EACCES", "EBUSY"];

/**
 * Moves a meeting's folder with all that lies in it, or only the meeting's own files where another one's lie beside them.
 * Answers false while somebody has a file open. A move that fails half-way goes on with the next try: `onMoved` is called
 * once nothing is left behind.
 */
export function moveFolder(folder: string, target: string, meeting: Listed, onMoved: () => void): boolean {
  const { isShared, isOurs, names } = ourFiles(folder, meeting);
  mkdirSync(dirname(target), { recursive: true });
  try {
    if (isShared || (existsSync(target) && !isSamePlace(folder, target)) || !hasMoved(folder, target)) {
      mkdirSync(target, { recursive: true });
      // Texts of ours are written anew there.
      for (const name of names()) moveInto(target, folder, name, name.endsWith(".md") && isOurs(name));
      attempt(() => rmdirSync(folder));
    }
  } catch (error) {
    if (OPEN.includes(errorCodeOf(error))) return false;
    throw error;
  }
  onMoved();
  return true;
}

/** A file that lies there already stays, and one that differs from it is put beside it, unless it is replaceable. */
function moveInto(target: string, folder: string, name: string, isReplaceable: boolean): void {
  const from = join(folder, name);
  let to = join(target, name);
  if (existsSync(to) && (isReplaceable || isSameFile(from, to))) {
    rmSync(from);
    return;
  }
  for (let n = 1; existsSync(to); n++) to = placeBeside(join(target, name), n);
  if (hasMoved(from, to)) return;
  // No half file stands under a name that counts, however a try ends.
  const temporary = `${to}.${process.pid}.tmp`;
  try {
    // The time of an older version's file tells whether a person has changed it.
    cpSync(from, temporary, { recursive: true, preserveTimestamps: true });
    renameSync(temporary, to);
  } catch (error) {
    rmSync(temporary, { recursive: true, force: true });
    throw error;
  }
  rmSync(from, { recursive: true });
}

/** Answers false where the two are on different volumes. */
function hasMoved(from: string, to: string): boolean {
  try {
    renameSync(from, to);
    return true;
  } catch (error) {
    if (errorCodeOf(error) === "EXDEV") return false;
    throw error;
  }
}

function isSameFile(one: string, other: string): boolean {
  const [a, b] = [lstatSync(one), lstatSync(other)];
  return a.isFile() && b.isFile() && a.size === b.size && readFileSync(one).equals(readFileSync(other));
}

/** Moves a meeting's folder to the Trash, or only the meeting's own files where another one's lie beside them. */
export async function trashFolder(
  folder: string,
  meeting: Listed,
  trash: (path: string) => Promise<void>,
): Promise<void> {
  const { isShared, names } = ourFiles(folder, meeting);
  if (!isShared) return trash(folder);
  for (const name of names()) await trash(join(folder, name));
}
