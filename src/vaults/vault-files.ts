import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { atomicWrite } from "../base/atomic-write.ts";
import { cutText } from "../base/cut-text.ts";
import { textOf } from "../base/model-text.ts";
import { withoutConflict } from "./conflict-name.ts";

/** Undefined without such a file. One that can't be read is an error: it may hold the owner's text. */
export const textIn = (file: string): string | undefined =>
  existsSync(file) ? readFileSync(file, "utf8") : undefined;

/**
 * The names of the notes in a folder, without ".md". The conflicted copies that a sync service has made are left out: if
 * two computers wrote in those as well, there would be ever more of them.
 */
export const notesBelow = (folder: string): string[] =>
  // A folder that can't be read is an error. Taken for an empty one, it would cost every hub.
  (existsSync(folder) ? readdirSync(folder) : [])
    .flatMap((file) => (file.endsWith(".md") ? [file.slice(0, -".md".length)] : []))
    .filter((name) => withoutConflict(name) === name);

/**
 * Writes a file, unless it holds this text already: an editor may have it open. A new file has no text to lose, and is
 * written directly, which takes half the time.
 */
export function writeText(file: string, text: string, before: string | undefined): void {
  if (before === text) return;
  if (before) atomicWrite(file, text);
  else writeFileSync(file, text);
}

/** A text as a file's name, and as the target of a link. */
export function safeName(value: unknown, most = 50): string {
  const text = textOf(value)
    .replace(/[/\\:*?"<>|#^[\]{}\u0000-\u001F]/g, " ")
    .replace(/\s+/g, " ")
    .trim()
    .replace(/^\.+/, "");
  return cutText(text, most).trim();
}

/** Two names with the same key are one file: most volumes don't tell capitals from small letters. */
export const fileKey = (name: string): string => name.normalize().toLowerCase();
