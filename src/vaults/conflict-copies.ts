import { existsSync, readdirSync, renameSync, rmSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { bringInto, linesOf, markOf, signsIn } from "./own-lines.ts";
import { noteFilesIn, PROPERTY_BLOCK, propertiesIn } from "./read-note.ts";
import { textIn, writeText } from "./vault-files.ts";

const COPY = /^(.+?)(?: \([^()]*conflict[^()]*\)|\.sync-conflict-[\w-]+)+\.md$/i;

/**
 * A service that syncs a vault keeps both files where two computers have written one meanwhile. Of ours one is enough, with
 * what its owner has written in either.
 */
export function* joinConflictCopies(vault: string): Generator<void> {
  const pages = ["", "Topics", "People"]
    .map((name) => join(vault, name))
    .flatMap((folder) => (existsSync(folder) ? readdirSync(folder).map((name) => join(folder, name)) : []));
  const notes = noteFilesIn(vault);
  const isCopy = (file: string) => COPY.test(basename(file));
  let known: Map<string, string> | undefined;
  for (const copy of [...pages, ...notes]) {
    const plain = COPY.exec(basename(copy))?.[1];
    if (!plain) continue;
    let file = join(dirname(copy), `${plain}.md`);
    const other = textIn(copy);
    if (other && !existsSync(file) && notes.includes(copy) && signsIn(other).length > 0) {
      // The meeting has another title since, or its note is only left under this name.
      known ??= new Map(notes.filter((note) => !isCopy(note)).map((note) => [keyIn(textIn(note)), note]));
      const own = known.get(keyIn(other));
      if (own) file = own;
      else renameSync(copy, file);
    }
    const text = existsSync(copy) ? textIn(file) : undefined;
    if (text && other && isOfOne(text, other)) {
      writeText(file, joined(text, other), text);
      rmSync(copy);
    }
    yield;
  }
}

/** An id is only the minute of the start, in which somebody else may have begun a meeting, too. */
function keyIn(text = ""): string {
  const properties = propertiesIn(text);
  return ["id", "duration_min", "attendees", "topics"].map((name) => properties.get(name)).join("\n");
}

/** A property that somebody has added to one of them has no place in the other. */
function isOfOne(text: string, other: string): boolean {
  const [properties, others] = [propertiesIn(text), propertiesIn(other)];
  const isKnown = [...others.keys()].every((key) => properties.has(key));
  return (
    signsIn(text).length > 0 &&
    signsIn(other).length > 0 &&
    isKnown &&
    properties.get("id") === others.get("id")
  );
}

function joined(text: string, other: string): string {
  const texts = text.split(/\r?\n/);
  const next = { texts, marks: texts.map((line) => markOf(line)) };
  const theirs = linesOf(other.replace(PROPERTY_BLOCK, ""));
  const known = new Set([...next.marks, ...signsIn(other)]);
  return bringInto(
    theirs,
    next,
    theirs.marks.filter((mark) => known.has(mark)),
  );
}
