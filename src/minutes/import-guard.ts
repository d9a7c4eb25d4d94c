import { readdirSync } from "node:fs";
import { dirname, parse, resolve } from "node:path";
import { attempt } from "../base/attempt.ts";
import { isInside } from "../base/is-inside.ts";
import { isRecord } from "../base/is-record.ts";
import { EDITED } from "../base/keep-theirs.ts";
import { blankMeeting, blankSummary, KINDS, type MeetingRecord, unsortedContext } from "../record/index.ts";

/**
 * A document may come from a mail or a download. What could name a place on this computer is dropped, and what
 * has not the type that the rest of the system relies on is left out. Nothing is shortened: whatever the store
 * wrote must come back whole.
 */

/**
 * Paths, what belongs to the computer or the run that wrote them, and the account's copy: a record that names one
 * renames and deletes it there, so a document could reach any meeting whose id its sender knows. Links to earlier
 * meetings go, too: an id is the minute of the start, and here another meeting may have begun in it.
 */
const LOCAL_FIELDS = [
  "vaultNote",
  "exportDir",
  "liveDir",
  "audio",
  "brainNote",
  "dir",
  "owNoteId",
  "owNotePieces",
  "dropped",
  "exportDue",
  "written",
  "arrivedAt",
  "server",
  "finishRetry",
  "remote",
  "fromServer",
  "live5",
  "linkAsk",
  "memoryLinks",
] as const;
const LOCAL_PIECE_FIELDS = ["file", "wav", "path"] as const;

/** Answers the value, or undefined when it doesn't fit. */
type Fit = (value: unknown) => unknown;

const text: Fit = (value) => (typeof value === "string" ? value : undefined);
const flag: Fit = (value) => (typeof value === "boolean" ? value : undefined);
const number: Fit = (value) => (Number.isFinite(value) ? value : undefined);
/** JavaScript knows no date beyond this. */
const moment: Fit = (value) => (Math.abs(value as number) <= 8.64e15 ? number(value) : undefined);
const oneOf =
  (...words: readonly string[]): Fit =>
  (value) =>
    words.includes(value as string) ? value : undefined;
const orNull =
  (fit: Fit): Fit =>
  (value) =>
    value === null ? null : fit(value);
const listOf =
  (fit: Fit): Fit =>
  (value) =>
    Array.isArray(value) ? value.map(fit).filter((item) => item !== undefined) : undefined;

/** Fields that are not named pass as they are; without a field it needs, the record doesn't fit. */
function recordOf(fits: Record<string, Fit> = {}, needs: string[] = []): Fit {
  return (value) => {
    if (!isRecord(value)) return undefined;
    const kept = Object.fromEntries(
      Object.entries(value)
        .map(([name, field]) => [name, Object.hasOwn(fits, name) ? fits[name]!(field) : field] as const)
        .filter(([, field]) => field !== undefined),
    );
    return needs.every((name) => Object.hasOwn(kept, name)) ? kept : undefined;
  };
}

const fields = (names: string, fit = text) => Object.fromEntries(names.split(" ").map((name) => [name, fit]));
const nothing: Fit = () => undefined;

const lines = listOf(recordOf({ t: number, ...fields("text sp") }, ["t", "text"]));
const segments = listOf(
  recordOf({
    ...fields(LOCAL_PIECE_FIELDS.join(" "), nothing),
    ...fields("i t0 dur at", number),
    ...fields("lang engine error"),
    lines,
    afterCallLines: lines,
    status: oneOf("pending", "done", "error", "waiting"),
    pause: recordOf({ seconds: number, reason: text }, ["seconds", "reason"]),
  }),
);

const item = recordOf({
  ...fields("q idea claim item why note basis at"),
  score: number,
  ref: recordOf(fields("id title date note"), ["id"]),
});
const followup = recordOf({
  ...fields(KINDS.join(" "), listOf(item)),
  ...fields("at elapsed words retryAt", number),
  held: nothing,
  failNote: text,
});

const summary = recordOf({
  ...fields("title topic summary"),
  ...fields("attendees topicsDiscussed tags decisions risks tagsBefore", listOf(text)),
  topics: listOf(
    recordOf(
      { ...fields("title summary outcome"), ...fields("points speakers", listOf(text)), startSec: number },
      ["title"],
    ),
  ),
  actionItems: listOf(recordOf({ task: text, ...fields("owner due priority", orNull(text)) }, ["task"])),
  graph: recordOf(),
});

const context = recordOf({
  ...fields("org account project", orNull(text)),
  orgName: text,
  orgConfidence: number,
  state: oneOf("filed", "suggested", "unsorted"),
  resolvedBy: oneOf("auto", "user"),
  source: orNull(recordOf(fields("app bundle surface browserProfile windowTitle", orNull(text)))),
  calendarEvent: orNull(
    recordOf({
      ...fields("id title onlineUrl onlineUrlHost account calendar"),
      ...fields("start end", moment),
      attendees: listOf(recordOf(fields("name email domain"))),
    }),
  ),
  attendeeDomains: listOf(text),
  evidence: listOf(recordOf({ ...fields("kind value org"), w: number }, ["kind", "org", "w"])),
});

const MEETING = recordOf({
  ...fields(LOCAL_FIELDS.join(" "), nothing),
  ...fields("title date timezone sysError lang error errorCode copy"),
  ...fields("elapsed words pauses pausedSeconds", number),
  startedAt: moment,
  sys: orNull(flag),
  lastSeg: flag,
  segments,
  summary: orNull(summary),
  context: orNull(context),
  detect: recordOf({ auto: flag, ...fields("app bundle endedBy"), source: recordOf() }),
  followup,
  pending: oneOf("context", "cloud", "local"),
  todo: recordOf(),
  storage: recordOf(),
  stoppedAfterRelaunch: recordOf({ at: number }, ["at"]),
  speakers: recordOf({
    state: text,
    list: listOf(recordOf({ ...fields("key name"), auto: flag }, ["key"])),
    transcript: segments,
  }),
  silenceEnd: recordOf({ auto: flag, ...fields("endSec at", number), hint: text, lang: oneOf("en", "ar") }),
  // Nobody records this meeting here.
  ...fields("silence audioStopped", nothing),
  callEnd: recordOf({ atS: number, signal: text }, ["atS", "signal"]),
  ...fields("live mic paused", recordOf()),
});

/** The meeting of a document as a record that every reader can rely on; without an id of its own the store refuses it. */
export function importable(given: Record<string, unknown>): MeetingRecord {
  const kept = MEETING(given) as Partial<MeetingRecord>;
  const id = typeof given.id === "string" ? given.id : "";
  return {
    ...blankMeeting(id),
    ...kept,
    id,
    status: given.status === "done" ? "done" : "interrupted",
    ...(kept.summary ? { summary: { ...blankSummary(), ...kept.summary } } : {}),
    segments: placed(kept.segments ?? []),
    context: kept.context ? { ...unsortedContext(), ...kept.context } : null,
    detect: { auto: false, ...kept.detect },
  };
}

/** More pieces than a week of talk has: a made-up number must not make a list of millions. */
const MOST_PIECES = 50_000;

/** Each piece in the place of its own number, by which the account's server knows it; in a row where that can't be. */
function placed(given: MeetingRecord["segments"]): MeetingRecord["segments"] {
  const pieces = given.filter((piece) => piece !== null && piece !== undefined);
  const isNumbered = pieces.every(
    ({ i }, n) => Number.isInteger(i) && i > (pieces[n - 1]?.i ?? -1) && i < MOST_PIECES,
  );
  const segments: MeetingRecord["segments"] = [];
  for (const [n, piece] of pieces.entries()) {
    const i = isNumbered ? piece.i : n;
    while (segments.length < i) segments.push(null);
    segments.push({ ...{ file: null, t0: 0, dur: 0, lines: [], status: "done", at: 0 }, ...piece, i });
  }
  return segments;
}

/** What the store itself puts into a meeting folder, and what people and their systems leave there. */
const OWN_FILES = /^(?:Minutes\.md|Transcript\.md|Audio\.m4a|.+\.meeting|Notes\.md|\.DS_Store|desktop\.ini)$/;

/** The same for what a person has made of one of them. */
function isOwnFile(file: string): boolean {
  const { name, ext } = parse(file);
  const original = name.replace(/ \([^()]*\)$/, "");
  return OWN_FILES.test(file) || (OWN_FILES.test(original + ext) && EDITED.test(name.slice(original.length)));
}

/**
 * The folder in which a document lies, when it is that meeting's own. A renamed meeting moves its folder and a
 * deleted one sends it to the Trash: Downloads must never be taken for one.
 */
export function exportDirOf(path: string, base: string): string | null {
  const folder = dirname(resolve(path));
  const names = attempt(() => readdirSync(folder)) ?? [];
  // Among several documents nobody can tell whose minutes these are.
  const isOne =
    names.includes("Minutes.md") && names.filter((name) => name.endsWith(".meeting")).length === 1;
  return isOne && ((base && isInside(base, folder)) || names.every(isOwnFile)) ? folder : null;
}
