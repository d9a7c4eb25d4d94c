import { readdirSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "../base/attempt.ts";
import { findRegion } from "./regions.ts";
import { fileKey, textIn } from "./vault-files.ts";

const FOLDERS = ["Topics", "People"] as const;

/** The name of a topic's or a person's page. */
export type PageOf = (folder: (typeof FOLDERS)[number], name: string) => string;

/**
 * Whoever renames a page in Obsidian wants its meetings to stay there, also those to come. Its heading still says for whom
 * it was made.
 */
export function* renamedPages(vault: string): Generator<void, PageOf> {
  const pages = new Map<string, string>();
  for (const folder of FOLDERS) {
    const files = (attempt(() => readdirSync(join(vault, folder))) ?? []).filter((file) =>
      file.endsWith(".md"),
    );
    const present = new Set(files.map((file) => fileKey(file.slice(0, -3))));
    for (const file of files) {
      const text = attempt(() => textIn(join(vault, folder, file))) ?? "";
      const heading = fileKey(/^# (.+)/m.exec(text)?.[1]?.trim() ?? "");
      // A link can't hold every name that a file can.
      if (heading && !present.has(heading) && findRegion(text, "meetings") && !/[[\]|#^]/.test(file))
        pages.set(`${folder}/${heading}`, file.slice(0, -3));
      yield;
    }
  }
  return (folder, name) => pages.get(`${folder}/${fileKey(name)}`) ?? name;
}
