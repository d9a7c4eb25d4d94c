import { readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "../base/attempt.ts";
import { withoutConflict } from "./conflict-name.ts";
import { writtenByOwner } from "./note-after.ts";
import { textIn } from "./vault-files.ts";

/**
 * When two computers have written the same note, a sync service keeps the second version beside it, as a conflicted copy.
 * The copy is deleted once every line that the owner wrote in it also stands in the note.
 */
export function* dropConflictedCopies(vault: string): Generator<void> {
  for (const folder of ["", "Meetings", "Topics", "People"].map((name) => join(vault, name)))
    for (const file of attempt(() => readdirSync(folder)) ?? []) {
      const name = file.replace(/\.md$/, "");
      if (name === file || withoutConflict(name) === name) continue;
      const [copy, note] = [name, withoutConflict(name)].map((one) => textIn(join(folder, `${one}.md`)));
      if (copy && note && writtenByOwner(copy).every((line) => `\n${note}\n`.includes(`\n${line}\n`)))
        rmSync(join(folder, file));
      yield;
    }
}
