import { changesOf } from "../base/merge-lines.ts";

/**
 * People write everywhere in a vault: in a meeting's note, on the front page, in the middle of a list of ours. So each text
 * that the application writes ends with a comment that holds a mark for each of its lines. By it every computer that shares
 * the vault knows which lines are the application's as it wrote them; all others are the owner's, and stay where they are.
 */
const SIGNED = /^<!-- Kavo's lines(?: for (.+))?: ([\w.-]*) -->[^\S\n]*(?:\n|$)/gm;

/** What stands in a text, line by line, without the comment. */
export type Lines = { texts: string[]; marks: string[] };

/** The name for which a page was made, by the one that its owner has given it. */
export type MadeFor = (page: string) => string;
const asNamed: MadeFor = (page) => page;

/**
 * A line as far as it is anybody's words: tasks are ticked in Obsidian, which also writes each link to a renamed page anew.
 * The application knows better where a link leads.
 */
function wordsOf(line: string, madeFor: MadeFor): string {
  const words = line.trimEnd();
  if (!words.includes("[")) return words;
  return words
    .replace(/^(\s*- )\[[^\]]\](?= )/, "$1[ ]")
    .replace(
      /\[\[([^[\]|]*)(?:\|([^[\]]*))?\]\]/g,
      (_, target: string, label?: string) =>
        `[[${label ?? madeFor(target.slice(target.lastIndexOf("/") + 1))}]]`,
    );
}

const LETTERS = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_";

const letterOf = (bits: number): string => LETTERS[bits & 63]!;

/** Four letters tell one line from all others of a file; one that is empty has a dot. */
export function markOf(line: string, madeFor = asNamed): string {
  const words = wordsOf(line, madeFor);
  if (!words) return ".";
  let sum = 0x811c9dc5;
  for (let i = 0; i < words.length; i++) sum = Math.imul(sum ^ words.charCodeAt(i), 0x01000193);
  sum = Math.imul(sum ^ (sum >>> 15), 0x85ebca6b);
  return letterOf(sum >>> 8) + letterOf(sum >>> 14) + letterOf(sum >>> 20) + letterOf(sum >>> 26);
}

export function linesOf(text: string, madeFor = asNamed): Lines {
  const texts = unsigned(text).split(/\r?\n/);
  return { texts, marks: texts.map((line) => markOf(line, madeFor)) };
}

/** A task's box, with what comes before its tick and after it. */
const BOX = /^(\s*- \[)([^\]])(\] )/;
const tickIn = (line: string): string => BOX.exec(line)?.[2] ?? " ";
const isTicked = (line: string): boolean => tickIn(line) !== " ";

/** Stands among the marks of what the application wrote if it wrote the task of this mark as done. */
const doneMark = (mark: string): string => markOf(`done ${mark}`);

export const marksToSign = ({ texts, marks }: Lines): string[] => [
  ...marks.filter((_, n) => isTicked(texts[n]!)).map(doneMark),
  ...marks,
];

/** A tick that somebody has set or taken away stays so until the application changes its own. */
function withTheirTick(ours: string, theirs: string, wasTicked: () => boolean): string {
  return !BOX.test(ours) || isTicked(theirs) === wasTicked()
    ? ours
    : ours.replace(BOX, `$1${tickIn(theirs)}$3`);
}

/** A task or a decision without the topics behind it, which become known later, and on one computer before the other. */
export const withoutTopics = (line: string): string => line.replace(/ → (?:\[\[[^\]]*\]\] ?)+$/, "");
const taskIn = (line: string): string => wordsOf(withoutTopics(line), asNamed);

export const unsigned = (text: string): string => text.replace(SIGNED, "");
export const sign = (marks: readonly string[], page?: string): string =>
  `<!-- Kavo's lines${page ? ` for ${page}` : ""}: ${marks.join("")} -->`;
const marksIn = (joined: string): string[] => joined.match(/\.|[^.]{4}/g) ?? [];
/** The marks of the lines that the application wrote; undefined for a text of an earlier version, or a person's. */
export function signIn(text: string): string[] | undefined {
  const last = [...text.matchAll(SIGNED)].at(-1);
  return last && marksIn(last[2]!);
}
/** The same for all regions of a file. */
export const signsIn = (text: string): string[] =>
  [...text.matchAll(SIGNED)].flatMap(([, , marks]) => marksIn(marks!));
/** For whom or what a page was made, whatever its owner calls it now. */
export const pageIn = (text: string): string | undefined =>
  [...text.matchAll(SIGNED)].find(([, page]) => page)?.[1];

type Edits = {
  /** For each earlier line its text now; undefined: it went. */
  kept: (string | undefined)[];
  /** What came before each earlier line, and after the last. */
  added: string[][];
};

function editsOf(before: string[], { texts, marks }: Lines): Edits {
  const kept: Edits["kept"] = [];
  const added: Edits["added"] = Array.from({ length: before.length + 1 }, () => []);
  let shift = 0;
  const keepUpTo = (place: number) => {
    while (kept.length < place) kept.push(texts[kept.length + shift]);
  };
  for (const { from, to, now } of changesOf(before, marks)) {
    keepUpTo(from);
    // Each new line takes the place of an old one, as far as there are any.
    for (const n of now.keys())
      added[Math.min(from + n, Math.max(from, to - 1))]!.push(texts[from + shift + n]!);
    while (kept.length < to) kept.push(undefined);
    shift += now.length - (to - from);
  }
  keepUpTo(before.length);
  return { kept, added };
}

/**
 * Brings what the application says now into a text that its owner may have written in. Where both have changed the same
 * line, theirs stands below the new one.
 */
export function bringInto(theirs: Lines, next: Lines, before: string[]): string {
  if (theirs.marks.join("") === before.join("") && !theirs.texts.some(isTicked)) return next.texts.join("\n");
  const [ours, own] = [editsOf(before, next), editsOf(before, theirs)];
  // Both may have made the same change.
  const news = new Set(ours.added.flat().map((line) => wordsOf(line, asNamed)));
  news.delete("");
  const written = new Set(before);
  /** Our line, with the tick that stands at its earlier place. */
  const withTick = (line: string, place: number) =>
    withTheirTick(line, own.kept[place]!, () => written.has(doneMark(before[place]!)));
  /** Where each task stood that may only have got other topics: its line is new to us, and yet the same task. */
  const placeOfTask = new Map<string, number>();
  for (const [place, line] of own.kept.entries())
    if (line && ours.kept[place] === undefined && BOX.test(line)) placeOfTask.set(taskIn(line), place);
  const ourLine = (line: string) => {
    const place = placeOfTask.size > 0 ? placeOfTask.get(taskIn(line)) : undefined;
    return place === undefined ? line : withTick(line, place);
  };
  const lines: string[] = [];
  for (let place = 0; place <= before.length; place++) {
    const theirLines = own.added[place]!.filter((line) => !news.has(wordsOf(line, asNamed)));
    lines.push(...ours.added[place]!.map(ourLine), ...theirLines);
    const kept = ours.kept[place];
    if (kept !== undefined && own.kept[place] !== undefined) lines.push(withTick(kept, place));
  }
  return lines.join("\n");
}

/** What earlier versions wrote into regions and pages. An owner hardly writes one of these lines. */
const EARLIER = new RegExp(
  `^(?:${[
    "_(?:Generated by Kavo|No topics yet|None yet|No other meeting shares) ?.*_",
    "## (?:Meetings(?: \\(\\d+\\))?|Topics|People|Related topics|Actions|Decisions|\\[\\[Meetings/.*)",
    "- \\[\\[[^\\]]*\\]\\](?: \\(\\d+\\))?",
    "- .*\\[\\[Meetings/[^\\]]*\\]\\] \\([\\d-]*\\)\\)?(?:, via (?:\\[\\[[^\\]]*\\]\\] ?)+)?",
    "\\*\\*\\d+\\*\\* meetings .*",
    "Nothing is open\\.",
    "Done so far: \\d+",
    "No meeting is linked to this any more\\.",
  ].join("|")})?$`,
);

type Renewal = {
  madeFor: MadeFor;
  /** Tells more lines of an earlier version. */
  wasOurs?(line: string): boolean;
  page?: string | undefined;
};

function writtenIn(text: string, lines: Lines, wasOurs: (line: string, mark: string) => boolean): string[] {
  const isOurs = (mark: string, n: number) => EARLIER.test(lines.texts[n]!) || wasOurs(lines.texts[n]!, mark);
  return signIn(text) ?? lines.marks.filter(isOurs);
}

/** A page or a region as it goes on, with its marks. */
export function renewed(
  there: string,
  next: string,
  { madeFor, wasOurs = () => false, page }: Renewal,
): string {
  const [theirs, news] = [linesOf(there, madeFor), linesOf(next, madeFor)];
  const before = writtenIn(there, theirs, (line, mark) => news.marks.includes(mark) || wasOurs(line));
  const text = bringInto(theirs, news, before).trimEnd();
  return text && `${text}\n${sign(marksToSign(news), page)}`;
}

/** The lines of the owner's own. */
export const theirsOf = (lines: Lines, before: string[]): string =>
  bringInto(lines, { texts: [], marks: [] }, before).trim();

/** The same of a page or a region. */
export function theirsIn(text: string, madeFor: MadeFor): string {
  const lines = linesOf(text, madeFor);
  return theirsOf(
    lines,
    writtenIn(text, lines, () => false),
  );
}
