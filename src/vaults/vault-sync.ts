import { existsSync, renameSync, rmSync, statSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { attempt } from "../base/attempt.ts";
import { faultOf } from "../base/error-message.ts";
import { isInside } from "../base/is-inside.ts";
import { isSamePlace } from "../base/is-same-place.ts";
import { createRebuilds } from "../base/rebuilds.ts";
import { atOnce } from "../base/steps.ts";
import { documentedMeeting, type VaultHooks } from "../minutes/index.ts";
import type { MeetingRecord, VaultNote } from "../record/index.ts";
import { isEdited, isNamedByOwner, type Known, noteAfter, released, signed } from "./as-written.ts";
import { joinConflictCopies } from "./conflict-copies.ts";
import { rebuild, topicsIn } from "./hubs.ts";
import { noteFilesIn, propertiesIn, textProperty } from "./read-note.ts";
import { renamedPages } from "./renamed-pages.ts";
import { textIn, writeText } from "./vault-files.ts";
import { ensureVault, notePath, vaultNameOf, vaultsIn } from "./vault-layout.ts";
import { meetingNote, type NoteDeps, noteNameOf } from "./vault-note.ts";

export type VaultsDeps = NoteDeps & {
  /** Holds the vaults. */
  root: string;
  /** Moves a file to the system's Trash. */
  trash(file: string): Promise<void>;
  log(record: { ev: string } & Record<string, unknown>): void;
};

export const MAX_KNOWN = 40;

/** What tells a meeting's note; of one that was deleted a while ago nothing else is known. */
type Noted = MeetingRecord | Pick<MeetingRecord, "id" | "vaultNote">;
type Note = { vault: string; file: string; text: string };
/** What becomes of a note that isn't its meeting's any more. */
type Leave = (note: Note) => void | Promise<void>;

/** The owner's vaults: each meeting has one note in that of its organisation, and the rest of a vault follows. */
export function createVaults({ root, trash, log, ...deps }: VaultsDeps) {
  /** As the last rebuild of each vault found them: a thousand notes take a while to read. */
  const topics = new Map<string, string[]>();
  const pagesIn = forAWhile(
    (vault) => atOnce(renamedPages(vault)),
    (vault) => `${statOf(vault, "Topics")?.mtimeMs} ${statOf(vault, "People")?.mtimeMs}`,
  );
  /** The notes of a vault by the ids of their meetings. */
  const notesById = forAWhile(
    // Of several copies the first counts, as it does for the pages.
    (vault) =>
      new Map(
        noteFilesIn(vault)
          .reverse()
          .map((file) => [idIn(textAt(file) ?? ""), file]),
      ),
    (vault) => statOf(vault)?.ino,
  );
  const onFailure = (error: unknown) => log({ ev: "vault-sync-failed", error: faultOf(error, 120) });
  const rebuilds = createRebuilds({
    *rebuild(vault) {
      yield* takeCopies(vault);
      yield* joinConflictCopies(vault);
      topics.set(vault, yield* rebuild(vault));
    },
    onFailure,
  });

  /** The vaults that were looked after in this run. */
  const made = new Set<string>();
  const hasNotes = onceATurn((vault) => existsSync(join(vault, "Meetings")));
  const isFolder = (path: string) => attempt(() => statSync(path).isDirectory()) === true;
  /** The folders that were there in this run. */
  const seen = new Set([root, ...vaultsIn(root)].filter(isFolder));
  /** The meetings that have left each vault since it was last rebuilt, by their ids. */
  const left = new Map<string, Map<string, Leave>>();

  /**
   * The meeting's own note: somebody may have renamed it, or put another in the place that the record names. On a drive that
   * has come back it lies where it was before.
   */
  function ownNote(meeting: Noted): Note | undefined {
    const place = notePath(root, meeting.vaultNote);
    if (!place) return undefined;
    const noteAt = (vault: string, file: string | undefined): Note | undefined => {
      const text = file && textAt(file);
      return text && idIn(text) === meeting.id ? { vault, file, text } : undefined;
    };
    const named = noteAt(place.vault, place.file);
    if (named) return named;
    for (const vault of new Set([place.vault, ...vaultsIn(root)])) {
      const file = notesById.get(vault).get(meeting.id);
      if (!file) continue;
      const found = noteAt(vault, file);
      if (found) return found;
      // It has been renamed since.
      notesById.forget(vault);
      const renamed = noteAt(vault, notesById.get(vault).get(meeting.id));
      if (renamed) return renamed;
    }
    return undefined;
  }

  const noteOf = (meeting: MeetingRecord) =>
    meetingNote(meeting, deps, pagesIn.get(join(root, vaultNameOf(meeting))).pageOf);

  /** What tells which lines of the meeting's note in a vault are the application's. */
  const knownOf = (meeting: Noted, vault: string): Known => ({
    madeFor: pagesIn.get(vault).madeFor,
    past() {
      const past = "startedAt" in meeting ? documentedMeeting(meeting) : undefined;
      return past && noteOf({ ...past, exportDir: (meeting as MeetingRecord).exportDir });
    },
  });

  /** The meeting's note goes on from the one that it has, wherever that lies, with all that its owner wrote in it. */
  function write(meeting: MeetingRecord): VaultNote {
    const vault = join(root, vaultNameOf(meeting));
    const vaults = [...new Set([vault, notePath(root, meeting.vaultNote)?.vault ?? vault])];
    const isWhole = vaults.every(hasNotes);
    // One made anew in its place would hide what lies on the drive, and its old note there would be a second one.
    if (!isWhole && [root, ...vaults].some((folder) => seen.has(folder) && !isFolder(folder)))
      throw new Error("the vault is away");
    if (!isWhole || !made.has(vault)) ensureVault(vault);
    made.add(vault);
    seen.add(root).add(vault);
    const old = ownNote(meeting);
    const known = knownOf(meeting, old?.vault ?? vault);
    // Somebody who writes in it while the meeting runs isn't interrupted.
    if (old && meeting.status !== "done" && isEdited(old.text, known)) return placeOf(old);

    const note = noteOf(meeting);
    const { file, text: there } = placeFor(folderFor(vault, old), meeting, old);
    // Two computers may each have written one: what somebody wrote in either stays.
    let text = note;
    for (const present of new Set([there, old?.text])) if (present) text = noteAfter(present, text, known);
    const isMoved = old !== undefined && old.file !== file && !isSamePlace(old.file, file);
    const isRenamed =
      old && old.file !== file && !(isMoved && there) && attempt(() => renameSync(old.file, file) ?? true);
    const whole = signed(text, note, noteNameOf(meeting), known.madeFor);
    writeText(file, whole, isRenamed ? old.text : there);
    notesById.kept(vault)?.set(meeting.id, file);
    // Another volume, or a file that is open on Windows.
    if (isMoved && !isRenamed) rmSync(old.file, { force: true });
    // The vault that it leaves may have counted it, also while the meeting ran.
    if (old && old.vault !== vault) forget(old, moveTo(vault));
    const leaving = left.get(vault);
    if (leaving) for (const key of keysIn(whole)) leaving.delete(key);
    return placeOf({ vault, file });
  }

  function syncMeeting(meeting: MeetingRecord): VaultNote | null {
    // On another computer its owner has deleted it from their account, and its note perhaps from this very vault.
    if (meeting.server?.status === "deleted" && !ownNote(meeting)) return null;
    if (meeting.status === "done" && meeting.summary) {
      const note = write(meeting);
      rebuilds.ask(join(root, note.vault));
      return note;
    }
    const old = meeting.summary ? undefined : ownNote(meeting);
    if (!old) return null;
    // There may be minutes one day.
    if (isEdited(old.text, knownOf(meeting, old.vault))) return placeOf(old);
    rmSync(old.file);
    forget(old, throwAway);
    return null;
  }

  /** The rest of the vault follows when the meeting is finished. */
  const syncLive = (meeting: MeetingRecord): VaultNote | null =>
    meeting.status === "recording" || meeting.status === "interrupted" ? write(meeting) : null;

  /** Answers whether there was a note. Fails while nobody can tell. */
  async function removeMeeting(meeting: Noted): Promise<boolean> {
    const place = notePath(root, meeting.vaultNote);
    if (place && !existsSync(join(place.vault, "Meetings")))
      throw Object.assign(new Error("the vault is away"), { code: "ENOENT" });
    const note = ownNote(meeting);
    if (!note) return false;
    await throwAway(note, knownOf(meeting, note.vault));
    forget(note, throwAway);
    return true;
  }

  /** What somebody wrote in a note goes to the Trash with it. One to which they gave a name, too, is their document. */
  async function throwAway({ vault, file, text }: Note, known: Known = pagesIn.get(vault)): Promise<void> {
    if (!isEdited(text, known)) rmSync(file);
    else if (isNamedByOwner(basename(file, ".md"), text)) writeText(file, released(text, known), text);
    else await trash(file);
  }

  /** What somebody wrote in a copy goes with the meeting's note to another vault. */
  const moveTo =
    (vault: string): Leave =>
    ({ vault: from, file, text }) => {
      if (!isEdited(text, pagesIn.get(from))) return rmSync(file);
      writeText(freeFile(join(vault, "Meetings", basename(file, ".md"))), text, undefined);
      rmSync(file);
    };

  function forget({ vault, text }: Note, leave: Leave): void {
    const leaving = left.get(vault) ?? new Map<string, Leave>();
    for (const key of keysIn(text)) leaving.set(key, leave);
    left.set(vault, leaving);
    rebuilds.ask(vault);
  }

  /** Other computers that share the vault, and its owner, copy notes: a meeting's copies go with its own note. */
  function* takeCopies(vault: string): Generator<void> {
    const gone = left.get(vault) ?? new Map<string, Leave>();
    for (const file of gone.size > 0 ? noteFilesIn(vault) : []) {
      const text = textAt(file) ?? "";
      const leave = gone.get(keysIn(text)[0] ?? "");
      if (leave) void (async () => leave({ vault, file, text }))().catch(onFailure);
      yield;
    }
    gone.clear();
  }

  /** The topics already used in the meeting's vault, the most used first. */
  function knownTopics(meeting: MeetingRecord): string[] {
    const vault = join(root, vaultNameOf(meeting));
    const known = topics.get(vault) ?? topicsIn(vault);
    topics.set(vault, known);
    return known.slice(0, MAX_KNOWN);
  }

  const hooks = {
    vaultSync: syncMeeting,
    vaultLive: syncLive,
    vaultRemove: removeMeeting,
    knownTopics,
    deferRebuilds: rebuilds.defer,
  } satisfies VaultHooks;
  return { hooks, settled: rebuilds.settled, stop: rebuilds.finish };
}

/** Many meetings are written in one turn, in which a look at the same folder for each would take as long as the writing. */
function onceATurn<Seen>(look: (vault: string) => Seen): (vault: string) => Seen {
  const seen = new Map<string, Seen>();
  return (vault) => {
    if (seen.size === 0) queueMicrotask(() => seen.clear());
    if (!seen.has(vault)) seen.set(vault, look(vault));
    return seen.get(vault)!;
  };
}

/** A thousand notes may be written in a row. */
const FRESH_MS = 2000;

/** What is read in a vault, kept for the next meetings of a row, as long as these folders in it are the same. */
function forAWhile<Result>(read: (vault: string) => Result, stampOf: (vault: string) => unknown) {
  const known = new Map<string, { readAt: number; stamp: unknown; result: Result }>();
  const stampIn = onceATurn(stampOf);
  function get(vault: string): Result {
    const stamp = stampIn(vault);
    const before = known.get(vault);
    if (before && before.stamp === stamp && performance.now() - before.readAt < FRESH_MS)
      return before.result;
    const result = read(vault);
    known.set(vault, { readAt: performance.now(), stamp, result });
    return result;
  }
  return {
    get,
    kept: (vault: string) => known.get(vault)?.result,
    forget: (vault: string) => known.delete(vault),
  };
}

const statOf = (...path: string[]) => statSync(join(...path), { throwIfNoEntry: false });

/** Which meeting a note belongs to is told by the id in it, never by its name. */
const idIn = (text: string): string => textProperty(propertiesIn(text).get("id"));

/** By which a note's copies are known. An earlier version put some aside without the id. */
function keysIn(text: string): string[] {
  const properties = propertiesIn(text);
  const minute = [properties.get("date"), properties.get("start")].join(" ");
  return [idIn(text), properties.has("type") && properties.has("topic_links") ? minute : ""].filter(Boolean);
}

const placeOf = ({ vault, file }: Pick<Note, "vault" | "file">): VaultNote => ({
  vault: basename(vault),
  file: basename(file),
});

/** Many a note has yet to be written, and a look costs less than an error. */
const textAt = (file: string) => (existsSync(file) ? textIn(file) : undefined);

/** A note stays in the folder of its vault into which its owner has put it. */
function folderFor(vault: string, old: Note | undefined): string {
  const folder = join(vault, "Meetings");
  return old && isInside(folder, old.file) ? dirname(old.file) : folder;
}

/**
 * Two meetings of one minute may have one title: the second takes a name of its own, and keeps it. So does a note to which
 * its owner has given a name, since their other notes link to it.
 */
function placeFor(
  folder: string,
  meeting: MeetingRecord,
  old: Note | undefined,
): { file: string; text?: string | undefined } {
  const present = old && basename(old.file, ".md");
  const wanted = noteNameOf(meeting);
  const isKept =
    present !== undefined &&
    (isNamedByOwner(present, old!.text) ||
      (present.startsWith(wanted) && /^(?: \(\d+\))?$/.test(present.slice(wanted.length))));
  const place = join(folder, isKept ? present : wanted);
  if (old?.file === `${place}.md`) return old;
  const file = freeFile(place, meeting.id);
  return { file, text: textAt(file) };
}

/** A full disk may have left an empty one. */
function freeFile(place: string, id?: string): string {
  for (let n = 1; ; n++) {
    const file = `${place}${n === 1 ? "" : ` (${n})`}.md`;
    const text = textAt(file);
    if (!text || idIn(text) === id) return file;
  }
}
