import { existsSync, readdirSync, renameSync, rmSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { withoutConflict } from "../base/second-file.ts";
import { withPropertiesOf } from "./as-written.ts";
import { bringInto, linesOf, type MadeFor, markOf, signsIn } from "./own-lines.ts";
import { noteFilesIn, PROPERTY_BLOCK, propertiesIn } from "./read-note.ts";
import { renamedPages } from "./renamed-pages.ts";
import { textIn, writeText } from "./vault-files.ts";

/**
 * A service that syncs a vault keeps both files where two computers have written one meanwhile. Of ours one is enough, with
 * what its owner has written in either.
 */
export function* joinConflictCopies(vault: string): Generator<void> {
  const pages = ["", "Topics", "People"]
    .map((name) => join(vault, name))
    .flatMap((folder) => (existsSync(folder) ? readdirSync(folder).map((name) => join(folder, name)) : []));
  const notes = noteFilesIn(vault);
  /** Of a copy only. */
  const nameWithout = (file: string) => {
    const name = basename(file, ".md");
    const first = withoutConflict(name);
    return first === name ? undefined : first;
  };
  let byMeeting: Map<string, string> | undefined;
  let madeFor: MadeFor | undefined;

  /** The note of a copy's meeting, which may have another title since. */
  function renamedNote(text: string): string | undefined {
    byMeeting ??= new Map(
      notes.filter((note) => !nameWithout(note)).map((note) => [keyIn(textIn(note)), note]),
    );
    return byMeeting.get(keyIn(text));
  }

  for (const copy of [...pages, ...notes]) {
    const name = nameWithout(copy);
    if (!name) continue;
    madeFor ??= (yield* renamedPages(vault)).madeFor;
    const place = join(dirname(copy), `${name}.md`);
    const other = textIn(copy) ?? "";
    const isOurNote = notes.includes(copy) && signsIn(other).length > 0;
    const file = isOurNote && !existsSync(place) ? renamedNote(other) : place;
    const text = file && textIn(file);
    // The service may have left nothing but the copy.
    if (!file) renameSync(copy, place);
    else if (text && other && isOfOne(text, other)) {
      const whole = joined(text, other, madeFor);
      if (whole !== undefined) {
        writeText(file, whole, text);
        rmSync(copy);
      }
    }
    yield;
  }
}

/** What tells a note's meeting. Its id is only the minute of the start, in which somebody else may have begun one, too. */
function keyIn(text = ""): string {
  const properties = propertiesIn(text);
  return ["id", "duration_min", "attendees", "topics"].map((name) => properties.get(name)).join("\n");
}

const isOfOne = (text: string, other: string): boolean =>
  signsIn(text).length > 0 &&
  signsIn(other).length > 0 &&
  propertiesIn(text).get("id") === propertiesIn(other).get("id");

/** Undefined where one of the two must stay beside the other. */
function joined(text: string, other: string, madeFor: MadeFor): string | undefined {
  const whole = withPropertiesOf(other, text, madeFor);
  if (whole === undefined) return undefined;
  const texts = whole.split(/\r?\n/);
  const next = { texts, marks: texts.map((line) => markOf(line, madeFor)) };
  const theirs = linesOf(other.replace(PROPERTY_BLOCK, ""), madeFor);
  const known = new Set([...next.marks, ...signsIn(other)]);
  return bringInto(
    theirs,
    next,
    theirs.marks.filter((mark) => known.has(mark)),
  );
}
