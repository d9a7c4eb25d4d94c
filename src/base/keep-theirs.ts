import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import { join, parse } from "node:path";
import { atomicWrite } from "./atomic-write.ts";

/**
 * Files of ours lie where people write, too: in their Documents folder and among their notes. What isn't as we wrote
 * it last is the person's, and whoever is about to write over it keeps theirs first.
 */

/** Stays the same when an editor, or the way to another computer, changes nothing but line ends. */
export function digestOf(text: string): string {
  const words = text.replace(/^\uFEFF/, "").replace(/\r\n?/g, "\n");
  return createHash("sha256").update(words.trimEnd()).digest("hex").slice(0, 16);
}

/** What `keepTheirs` adds to a name, as "Minutes (edited).md" or "Minutes (edited 2).md". */
export const EDITED = /^ \(edited(?: \d+)?\)$/;

/**
 * Puts a text that the person has changed beside its file, under a free name, and answers that place. A run that was
 * killed before it wrote over the file finds theirs kept already.
 */
export function keepTheirs(file: string, theirs: string): string {
  const { dir, name, ext } = parse(file);
  for (let n = 1; ; n++) {
    const place = join(dir, `${name} (edited${n === 1 ? "" : ` ${n}`})${ext}`);
    const there = textAt(place);
    if (there === undefined) atomicWrite(place, theirs, { flush: true });
    if (there === undefined || there === theirs) return place;
  }
}

/** A place that holds something unreadable is taken, too. */
function textAt(file: string): string | undefined {
  try {
    return readFileSync(file, "utf8");
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "ENOENT" ? undefined : "";
  }
}
