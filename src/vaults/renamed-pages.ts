import { readdirSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "../base/attempt.ts";
import { type MadeFor, pageIn } from "./own-lines.ts";
import { findRegion } from "./regions.ts";
import { fileKey, textIn } from "./vault-files.ts";

const FOLDERS = ["Topics", "People"] as const;

export type Pages = {
  /** The name of a topic's or a person's page. */
  pageOf(folder: (typeof FOLDERS)[number], name: string): string;
  madeFor: MadeFor;
};

/**
 * Whoever renames a page in Obsidian wants its meetings to stay there, also those to come. It still says for whom it was
 * made.
 */
export function* renamedPages(vault: string): Generator<void, Pages> {
  const pages = new Map<string, string>();
  const names = new Map<string, string>();
  for (const folder of FOLDERS) {
    const files = (attempt(() => readdirSync(join(vault, folder))) ?? []).filter((file) =>
      file.endsWith(".md"),
    );
    const present = new Set(files.map((file) => fileKey(file.slice(0, -3))));
    for (const file of files) {
      const text = attempt(() => textIn(join(vault, folder, file))) ?? "";
      // Pages of an earlier version say it in their heading. Those below our list are the owner's.
      const above = text.slice(0, findRegion(text, "meetings")?.from ?? 0);
      const name = pageIn(text) ?? /^# (.+)/m.exec(above)?.[1]?.trim() ?? "";
      const heading = fileKey(name);
      // A link can't hold every name that a file can.
      if (heading && !present.has(heading) && !/[[\]|#^]/.test(file)) {
        pages.set(`${folder}/${heading}`, file.slice(0, -3));
        names.set(file.slice(0, -3), name);
      }
      yield;
    }
  }
  return {
    pageOf: (folder, name) => pages.get(`${folder}/${fileKey(name)}`) ?? name,
    madeFor: (page) => names.get(page) ?? page,
  };
}
