import { readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "../base/attempt.ts";
import { theirsOf } from "./note-after.ts";
import { withoutConflict } from "./second-name.ts";
import { textIn } from "./vault-files.ts";

/**
 * A service that syncs a vault keeps both files where two computers have written one meanwhile. The second goes as soon as
 * every word that its owner wrote in it stands in the first, too.
 */
export function* dropSecondFiles(vault: string): Generator<void> {
  for (const folder of ["", "Meetings", "Topics", "People"].map((name) => join(vault, name)))
    for (const file of attempt(() => readdirSync(folder)) ?? []) {
      const name = file.replace(/\.md$/, "");
      if (name === file || withoutConflict(name) === name) continue;
      const [second, first] = [name, withoutConflict(name)].map((one) => textIn(join(folder, `${one}.md`)));
      if (second && first && theirsOf(second).every((line) => first.includes(line)))
        rmSync(join(folder, file));
      yield;
    }
}
