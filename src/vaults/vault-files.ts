import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { atomicWrite } from "../base/atomic-write.ts";
import { cutText } from "../base/cut-text.ts";
import { textOf } from "../base/model-text.ts";
import { withoutConflict } from "./second-name.ts";

/** Undefined: there is no such file. One that is there and can't be read may hold the owner's text: that is an error. */
export const textIn = (file: string): string | undefined =>
  existsSync(file) ? readFileSync(file, "utf8") : undefined;

/**
 * The notes that lie in a folder, without ".md". The second file that a sync service keeps is its owner's to look at: two
 * computers that both wrote in it would get ever more of them.
 */
export const notesBelow = (folder: string): string[] =>
  // A folder that is there and can't be read isn't empty: without its notes every hub would go.
  (existsSync(folder) ? readdirSync(folder) : [])
    .flatMap((file) => (file.endsWith(".md") ? [file.slice(0, -".md".length)] : []))
    .filter((name) => withoutConflict(name) === name);

/**
 * Writes a file, unless it holds this text already: it may be open in an editor. A new file has nothing to lose, and is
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

/** The same for two names that are one file: most volumes don't tell capitals from small letters. */
export const fileKey = (name: string): string => name.normalize().toLowerCase();
