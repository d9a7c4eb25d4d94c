import { readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "../base/attempt.ts";
import { writtenByOwner } from "./note-after.ts";
import { withoutConflict } from "./second-name.ts";
import { textIn } from "./vault-files.ts";

/**
 * When two computers have written the same file, a sync service keeps both versions. The second file is deleted as soon as
 * every line that the owner wrote in it also stands in the first.
 */
export function* dropSecondFiles(vault: string): Generator<void> {
  for (const folder of ["", "Meetings", "Topics", "People"].map((name) => join(vault, name)))
    for (const file of attempt(() => readdirSync(folder)) ?? []) {
      const name = file.replace(/\.md$/, "");
      if (name === file || withoutConflict(name) === name) continue;
      const [second, first] = [name, withoutConflict(name)].map((one) => textIn(join(folder, `${one}.md`)));
      if (second && first && writtenByOwner(second).every((line) => first.includes(line)))
        rmSync(join(folder, file));
      yield;
    }
}
