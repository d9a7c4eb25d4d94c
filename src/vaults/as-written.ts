import { digestOf } from "../base/keep-theirs.ts";
import {
  bringInto,
  type Lines,
  linesOf,
  type MadeFor,
  markOf,
  marksToSign,
  sign,
  signIn,
  theirsIn,
  theirsOf,
  unsigned,
} from "./own-lines.ts";
import { linkedNames, listProperty, PROPERTY_BLOCK, propertiesIn, textProperty } from "./read-note.ts";
import { findRegion, setRegion, withoutRegions } from "./regions.ts";

/** How a meeting's note goes on from the one before, in which its owner may have written anywhere. */

const DIGEST = /^digest: .*$/m;

export type Known = {
  madeFor: MadeFor;
  /** The note as its meeting was when it was exported last: by it the lines of an earlier version are known. */
  past?(): string | undefined;
};

type NoteLines = {
  /** Each property as it stands there, with its elements where it is a list, and the mark of what it says. */
  properties: Map<string, { raw: string; list: string[]; mark: string }>;
  body: Lines;
};

/** The list of related meetings has marks of its own. */
const withoutRelated = (text: string) =>
  findRegion(text, "related") ? setRegion(text, "related", "") : text;

function linesIn(text: string, madeFor: MadeFor): NoteLines {
  const properties: NoteLines["properties"] = new Map();
  const values = propertiesIn(text);
  let last: { raw: string } | undefined;
  for (const raw of PROPERTY_BLOCK.exec(text)?.[1]?.split(/\r?\n/) ?? []) {
    const key = /^([^\s:-][^:]*):/.exec(raw)?.[1];
    if (key === undefined) {
      if (last) last.raw += `\n${raw}`;
      continue;
    }
    // Obsidian writes them in a form of its own.
    const value = values.get(key) ?? "";
    const list = value.startsWith("[") ? listProperty(value) : [];
    const said = list.length > 0 ? list.join(" | ") : textProperty(value);
    const property = { raw, list, mark: markOf(`${key}: ${said}`, madeFor) };
    last = property;
    if (key !== "digest") properties.set(key, property);
  }
  return { properties, body: linesOf(withoutRelated(text).replace(PROPERTY_BLOCK, ""), madeFor) };
}

const marksOf = ({ properties, body }: NoteLines, marks = body.marks): string[] => [
  ...[...properties.values()].map(({ mark }) => mark),
  ...marks,
];

/** The marks of what the application wrote in a note. Earlier versions left nothing but a digest of the whole. */
function writtenIn(text: string, lines: NoteLines, { madeFor, past }: Known, next?: NoteLines): string[] {
  const signed = signIn(withoutRelated(text));
  if (signed) return signed;
  const before = past?.();
  const known = [before === undefined ? [] : linesIn(before, madeFor), next ?? []].flat();
  const properties = propertiesIn(text);
  const isWhole =
    textProperty(properties.get("digest")) ===
    digestOfBody(text.replace(PROPERTY_BLOCK, ""), linkedNames(properties));
  const ours = new Set(known.flatMap(({ body }) => body.marks));
  // What somebody adds comes below them.
  const count = [...properties.keys()].indexOf("digest");
  const above = [...lines.properties].slice(0, count < 0 ? undefined : count);
  return marksOf({
    properties: before === undefined ? new Map(above) : known[0]!.properties,
    body: { texts: [], marks: lines.body.marks.filter((mark) => isWhole || ours.has(mark)) },
  });
}

/** Whether its owner has written in a note. */
export function isEdited(text: string, known: Known): boolean {
  const lines = linesIn(text, known.madeFor);
  const written = writtenIn(text, lines, known);
  return (
    [...lines.properties.values()].some(({ mark }) => !written.includes(mark)) ||
    theirsOf(lines.body, written) !== "" ||
    theirsIn(findRegion(text, "related")?.body ?? "", known.madeFor) !== ""
  );
}

/** What a meeting's note says now, brought into one that it has. */
export function noteAfter(there: string, note: string, known: Known): string {
  const [theirs, next] = [linesIn(there, known.madeFor), linesIn(note, known.madeFor)];
  const written = writtenIn(there, theirs, known, next);
  const body = bringInto(theirs.body, next.body, written);
  const [related = "", news] = [there, note].map((text) => findRegion(text, "related")?.body);
  const whole = findRegion(body, "related") ? setRegion(body, "related", news || related) : body;
  return [
    "---",
    ...propertiesAfter(theirs, next, written),
    "---",
    news ? `${whole}\n${theirsIn(related, known.madeFor)}` : whole,
  ].join("\n");
}

/** What its owner has corrected stays until the application has news of it; what they have added stands below. */
function propertiesAfter(theirs: NoteLines, next: NoteLines, written: string[]): string[] {
  const ours = [...next.properties].map(([key, { raw, mark, list }]) => {
    const there = theirs.properties.get(key);
    if (!there || there.mark === mark || written.includes(there.mark)) return raw;
    if (written.includes(mark)) return there.raw;
    const all = [...new Set([...list, ...there.list])].map((element) => JSON.stringify(element));
    return there.list.length > 0 ? `${key}: [${all.join(", ")}]` : raw;
  });
  const added = [...theirs.properties].filter(([key]) => !next.properties.has(key));
  return [...ours, 'digest: ""', ...added.map(([, { raw }]) => raw)];
}

/**
 * What somebody has changed among the properties of a copy, brought into the note. Undefined where the note says something
 * else there by now: only its owner knows which of the two holds.
 */
export function withPropertiesOf(copy: string, note: string, madeFor: MadeFor): string | undefined {
  const written = signIn(withoutRelated(copy)) ?? [];
  const there = linesIn(note, madeFor).properties;
  const before = PROPERTY_BLOCK.exec(note)?.[1]?.replaceAll("\r\n", "\n") ?? "";
  let block = before && `${before}\n`;
  for (const [key, { raw, list, mark }] of linesIn(copy, madeFor).properties) {
    const present = there.get(key);
    // The mark of a text of several lines is that of its first.
    const isLong = raw.includes("\n") && list.length === 0;
    if (isLong ? raw === present?.raw : written.includes(mark) || present?.mark === mark) continue;
    if (present && !written.includes(present.mark)) return undefined;
    block = present
      ? `\n${block}`.replace(`\n${present.raw}\n`, () => `\n${raw}\n`).slice(1)
      : `${block}${raw}\n`;
  }
  return block ? `---\n${block}---\n${note.replace(PROPERTY_BLOCK, "")}` : note;
}

/** A note with the marks of its own lines and of its name, by which the next run of any computer knows them. */
export function signed(text: string, note: string, name: string, madeFor: MadeFor): string {
  const own = linesIn(note, madeFor);
  const whole = `${text.trimEnd()}\n${sign([markOf(name), ...marksOf(own, marksToSign(own.body))])}\n`;
  // Another computer may still have an earlier version.
  const digest = digestOfBody(whole.replace(PROPERTY_BLOCK, ""), linkedNames(propertiesIn(whole)));
  return whole.replace(DIGEST, `digest: "${digest}"`);
}

/** Whether its owner has given a note a name of their own. Two notes of one name have numbers, or what a service adds. */
export function isNamedByOwner(name: string, text: string): boolean {
  const signed = signIn(withoutRelated(text));
  if (!signed) return !/^\d{4}-\d\d-\d\d \d{4} /.test(name);
  return ![name, name.replace(/ \([^()]*\)$/, "")].some((given) => signed.includes(markOf(given)));
}

/** As a document of its owner's own, which no meeting is known by any more. */
export function released(text: string, { madeFor }: Known): string {
  const related = findRegion(text, "related")?.body;
  const own = related === undefined ? text : setRegion(text, "related", theirsIn(related, madeFor));
  return unsigned(own).replace(PROPERTY_BLOCK, (block) => block.replace(/^(?:type|id|digest): .*\n/gm, ""));
}

/**
 * By this digest of what a note says below its properties an earlier version knows it. Tasks are ticked in Obsidian, and a
 * page renamed there gets another name in every link to it: a link to one of the note's own topics or people, here the
 * names, counts as its place among them. Where the meeting's folder lies, and how much waits for an answer, isn't in its
 * document, by which an old note is known.
 */
function digestOfBody(body: string, names: readonly string[]): string {
  const placeOf = (target: string) => {
    const name = target.slice(target.lastIndexOf("/") + 1);
    const place = names.indexOf(name);
    return `[[${place < 0 ? name : place}]]`;
  };
  return digestOf(
    withoutRegions(body, ["related"])
      .replace(
        /^(?:Minutes, transcript and audio: `.*`|_.+ on an earlier meeting and waits? until .*_)/gm,
        "",
      )
      .replace(/- \[[^\]](?=\] )/g, "- [ ")
      .replace(/\[\[([^[\]|]*)(?:\|([^[\]]*))?\]\]/g, (_, target, label) => label ?? placeOf(target))
      .replace(/\n\s*/g, "\n")
      .trimStart(),
  );
}
