import { digestOf } from "../base/keep-theirs.ts";
import { linkedNames, propertiesIn, textProperty } from "./read-note.ts";
import { findRegion, setRegion, withoutRegions } from "./regions.ts";

/**
 * People write in a meeting's note, too. Each carries the digest of its own body: one that reads otherwise is its
 * owner's.
 */

const BLOCK = /^(\uFEFF?---\r?\n)([\s\S]*?)(\r?\n---)/;

/**
 * The digest of what a note says below its properties. Tasks are ticked in Obsidian, and a page renamed there gets another
 * name in every link to it: a link to one of the note's own topics or people, here the names, counts as its place among
 * them. Where the meeting's folder lies, and how much waits for an answer, isn't in its document, by which an old note is
 * known.
 */
export function digestOfBody(body: string, names: readonly string[]): string {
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

/**
 * Whether somebody else has written in a note since. One from before there were digests is compared with the notes that
 * it may have been.
 */
export function isEdited(text: string, past: () => readonly string[] = () => []): boolean {
  const properties = propertiesIn(text);
  const digest = textProperty(properties.get("digest"));
  const digests = digest ? [digest] : past().map(digestIn);
  return !digests.includes(digestOfBody(text.replace(BLOCK, ""), linkedNames(properties)));
}

/** As a note of its owner's own, which no meeting is known by any more. */
export const handedOver = (text: string): string =>
  text.replace(BLOCK, (_, start, lines: string, end) => {
    const kept = lines.split("\n").filter((line) => !/^(?:id|digest):/.test(line));
    return `${start}${kept.join("\n")}${end}`;
  });

/**
 * A meeting's note as it follows the one before, with the properties that its owner has added. As long as it has nothing
 * new to say, it keeps the body that they have made of it. Undefined: it has, and they have written in it.
 */
export function noteAfter(
  before: string | undefined,
  note: string,
  past: () => readonly string[],
): { text: string; isShared: boolean } | undefined {
  if (!before) return { text: note, isShared: false };
  const next = withAdded(note, before);
  if (!isEdited(before, past)) {
    const related = findRegion(before, "related")?.body ?? "";
    return { text: setRegion(next, "related", related), isShared: false };
  }
  if (digestIn(before) !== digestIn(note)) return undefined;
  return { text: `${BLOCK.exec(next)?.[0]}${tickedLike(note, before.replace(BLOCK, ""))}`, isShared: true };
}

const digestIn = (text: string): string => textProperty(propertiesIn(text).get("digest"));

const TASK = /^- \[([^\]])\] (.*)$/gm;
const taskKey = (task: string): string => task.replace(/\[\[[^\]]*\]\]/g, "").trim();

/** The application knows which tasks are done. */
function tickedLike(note: string, body: string): string {
  const ticks = new Map([...note.matchAll(TASK)].map(([, tick, task]) => [taskKey(task!), tick]));
  return body.replace(TASK, (_, tick, task) => `- [${ticks.get(taskKey(task)) ?? tick}] ${task}`);
}

/** The properties that a note's owner has added stand below ours. */
function withAdded(note: string, before: string): string {
  const lines = BLOCK.exec(before)?.[2]?.split(/\r?\n/) ?? [];
  if (lines.length === 0) return note;
  const own = propertiesIn(note);
  let isAdded = false;
  const added = lines.filter((line) => {
    const key = /^([^\s:-][^:]*):/.exec(line)?.[1];
    if (key !== undefined) isAdded = !own.has(key);
    return isAdded;
  });
  return note.replace(BLOCK, (_, start, given, end) => `${start}${[given, ...added].join("\n")}${end}`);
}
