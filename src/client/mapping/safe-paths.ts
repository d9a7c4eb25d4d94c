import { randomBytes } from "node:crypto";
import { resolve } from "node:path";
import { isInside } from "../../base/is-inside.ts";
import { sanitize } from "../../minutes/index.ts";

/** A text from the server reaches the disk only through here: no id or name may lead out of its folder. */

/** A meeting's id on this computer, which is also its folder's name. */
export const ID = /^[A-Za-z0-9][A-Za-z0-9._-]{0,79}$/;

// Windows drops a dot at the end of a name, and two ids would share one folder.
const isSafe = (id: unknown): id is string =>
  typeof id === "string" && ID.test(id) && !id.includes("..") && !id.endsWith(".");

/** The id itself where it can name a folder; else the one that `generate` gives, or a new one. */
export function safeLocalId(id: unknown, generate?: () => string): string {
  if (isSafe(id)) return id;
  const made = generate?.();
  return isSafe(made) ? made : `srv-${randomBytes(6).toString("hex")}`;
}

/** Any text as the name of a file or folder, on every system. */
export function safeName(text: unknown): string {
  const name = sanitize(text)
    .replace(/(?<=^|\s)\.+(?=\s|$)/g, " ")
    .replace(/\s+/g, " ")
    .trim()
    .replace(/^\.+/, "")
    .replace(/[. ]+$/, "");
  return name || "Meeting";
}

/** The path of the parts below a folder, or the folder itself. Throws when they lead out of it. */
export function inside(folder: string, ...parts: string[]): string {
  const root = resolve(folder);
  const path = resolve(root, ...parts);
  if (path !== root && !isInside(root, path)) throw new Error("path leaves its folder");
  return path;
}
