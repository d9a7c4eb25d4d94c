import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import { join, parse } from "node:path";
import { atomicWrite } from "./atomic-write.ts";
import { errorCodeOf } from "./error-message.ts";
import { mergeLines } from "./merge-lines.ts";

/**
 * Files of ours, such as minutes, lie where people write, too: in their Documents folder and among their notes. A file that
 * no longer reads as we wrote it last is the person's: before we write over it, their text is kept.
 */

/** Names a text. An editor, or the way to another computer, may change its line ends. */
export function digestOf(text: string): string {
  const words = text.replace(/^\uFEFF/, "").replace(/\r\n?/g, "\n");
  return createHash("sha256").update(words.trimEnd()).digest("hex").slice(0, 16);
}

/** Whether a text still reads as one that we wrote, whose digests were noted then. */
export const isAsWritten = (text: string, written: readonly string[]): boolean =>
  written.includes(digestOf(text));

/**
 * What to write into a file of ours that a person has changed: our new text with theirs in it. Where the two don't fit
 * together, or nobody knows how ours read `before`, theirs goes beside the file.
 */
export function withTheirs(file: string, theirs: Buffer, before: string | undefined, next: string): string {
  const text = theirs.toString();
  // In another encoding their words would come back as something else.
  const isReadable = Buffer.from(text).equals(theirs);
  const merged = isReadable && before !== undefined ? mergeLines(before, next, text) : undefined;
  if (merged === undefined) keepTheirs(file, theirs);
  return merged ?? next;
}

/** What `placeBeside` adds to a name. */
export const EDITED = /^ \(edited(?: \d+)?\)$/;

/** The nth place beside a file, as "Minutes (edited).md" or "Minutes (edited 2).md". */
export function placeBeside(file: string, n: number): string {
  const { dir, name, ext } = parse(file);
  return join(dir, `${name} (edited${n === 1 ? "" : ` ${n}`})${ext}`);
}

/**
 * Puts a text that the person has changed beside its file, under a free name, and answers that place. A run that was
 * killed before it wrote over the file finds theirs kept already.
 */
export function keepTheirs(file: string, theirs: string | Buffer): string {
  // Their editor may have saved it in any encoding.
  const bytes = typeof theirs === "string" ? Buffer.from(theirs) : theirs;
  for (let n = 1; ; n++) {
    const place = placeBeside(file, n);
    const there = bytesAt(place);
    if (!there) atomicWrite(place, bytes, { flush: true });
    if (!there || there.equals(bytes)) return place;
  }
}

/** A place that holds something unreadable is taken, too. */
function bytesAt(file: string): Buffer | undefined {
  try {
    return readFileSync(file);
  } catch (error) {
    return errorCodeOf(error) === "ENOENT" ? undefined : Buffer.alloc(0);
  }
}
