import { existsSync, renameSync, rmSync, statSync } from "node:fs";
import { basename, join } from "node:path";
import { attempt } from "../base/attempt.ts";
import { faultOf } from "../base/error-message.ts";
import { keepTheirs } from "../base/keep-theirs.ts";
import { documentedMeeting, type VaultHooks } from "../minutes/index.ts";
import type { MeetingRecord, VaultNote } from "../record/index.ts";
import { handedOver, isEdited, noteAfter } from "./as-written.ts";
import { rebuild, topicsIn } from "./hubs.ts";
import { noteFilesIn, propertiesIn, textProperty } from "./read-note.ts";
import { createRebuilds } from "./rebuilds.ts";
import { type PageOf, renamedPages } from "./renamed-pages.ts";
import { textIn, writeOwn, writeShared } from "./vault-files.ts";
import { ensureVault, notePath, vaultNameOf } from "./vault-layout.ts";
import { meetingNote, type NoteDeps, noteNameOf } from "./vault-note.ts";

export type VaultsDeps = NoteDeps & {
  /** Holds the vaults. */
  root: string;
  /** Moves a file to the system's Trash. */
  trash(file: string): Promise<void>;
  log(record: { ev: string } & Record<string, unknown>): void;
};

export const MAX_KNOWN = 40;

/** A thousand notes may be written in a row. */
const FRESH_MS = 2000;

/** What tells a meeting's note; of one that was deleted a while ago nothing else is known. */
type Noted = MeetingRecord | Pick<MeetingRecord, "id" | "vaultNote">;
type Note = { vault: string; file: string; text: string; past?: () => readonly string[] };
/** Takes a note out of the meetings'. What its owner wrote stays theirs, there or in the Trash. */
type Leave = (note: Note) => void | Promise<void>;

/** The owner's vaults: each meeting has one note in that of its organisation, and the rest of a vault follows. */
export function createVaults({ root, trash, log, ...deps }: VaultsDeps) {
  /** As the last rebuild of each vault found them: a thousand notes take a while to read. */
  const topics = new Map<string, string[]>();
  const pages = new Map<string, { readAt: number; pageOf: PageOf }>();
  const onFailure = (error: unknown) => log({ ev: "vault-sync-failed", error: faultOf(error, 120) });
  const rebuilds = createRebuilds({
    *rebuild(vault) {
      yield* takeCopies(vault);
      topics.set(vault, yield* rebuild(vault, isShared));
    },
    onFailure,
  });

  /** The vaults that were looked after in this run, and those that it began. */
  const made = new Set<string>();
  const begun = new Set<string>();
  /** Every note that this run wrote, with its length; 0: somebody else's words are in it. */
  const written = new Map<string, number>();
  /** The meetings that have left each vault since it was last rebuilt, by their ids. */
  const left = new Map<string, Map<string, Leave>>();

  /**
   * The meeting's own note. Anybody may have put another in the place that the record names, and in Obsidian a new
   * heading is a new file name.
   */
  function ownNote(meeting: Noted): Note | undefined {
    const place = notePath(root, meeting.vaultNote);
    if (!place) return undefined;
    const { vault } = place;
    const noteAt = (file: string) => {
      const text = textAt(file);
      return text !== undefined && idIn(text) === meeting.id
        ? { vault, file, text, past: pastNotes(meeting) }
        : undefined;
    };
    // A record may name a note of another vault's root: it was never here.
    if (begun.has(vault) && !written.has(place.file)) return undefined;
    const named = noteAt(place.file);
    if (named) return named;
    for (const file of noteFilesIn(vault)) {
      const renamed = noteAt(file);
      if (renamed) return renamed;
    }
    return undefined;
  }

  const noteOf = (meeting: MeetingRecord) =>
    meetingNote(meeting, deps, pagesIn(join(root, vaultNameOf(meeting))));

  function pagesIn(vault: string): PageOf {
    const known = pages.get(vault);
    if (known && performance.now() - known.readAt < FRESH_MS) return known.pageOf;
    const pageOf = atOnce(renamedPages(vault));
    pages.set(vault, { readAt: performance.now(), pageOf });
    return pageOf;
  }

  /** The notes that a meeting may have had before notes carried a digest. */
  const pastNotes = (meeting: Noted) => () => {
    if (!("startedAt" in meeting)) return [];
    const { exportDir = "" } = meeting;
    return [documentedMeeting(meeting) ?? meeting, meeting].map((past) => noteOf({ ...past, exportDir }));
  };

  /**
   * The meeting's note goes on from the one that it has, wherever that lies. Where there is news and its owner has written
   * in it, theirs stays as a note of their own: in its place, or beside the new one.
   */
  function write(meeting: MeetingRecord): VaultNote {
    const vault = join(root, vaultNameOf(meeting));
    if (!made.has(vault) || !existsSync(join(vault, "Meetings"))) {
      if (!existsSync(vault)) begun.add(vault);
      ensureVault(vault);
    }
    made.add(vault);
    left.get(vault)?.delete(meeting.id);
    const old = ownNote(meeting);
    // Somebody who writes in it while the meeting runs isn't interrupted.
    if (old && meeting.status !== "done" && isTheirs(old))
      return { vault: basename(old.vault), file: basename(old.file) };

    const note = noteOf(meeting);
    const past = pastNotes(meeting);
    const { file, text: there } = freePlaceFor(join(vault, "Meetings"), meeting, old);
    const isElsewhere = old !== undefined && old.file !== file && !isSameFile(old.file, file);
    const moved = isElsewhere ? noteAfter(old.text, note, past) : undefined;
    const next = moved ?? noteAfter(there, note, past);
    if (there && (moved !== undefined || next === undefined) && isEdited(there, past))
      keepTheirs(file, handedOver(there));
    const isRenamed =
      old !== undefined &&
      old.file !== file &&
      isElsewhere === (moved !== undefined) &&
      attempt(() => renameSync(old.file, file) ?? true);
    const text = next?.text ?? note;
    (next?.isShared ? writeShared : writeOwn)(file, text, isRenamed ? old.text : there);
    if (isElsewhere && moved === undefined) handOver(old);
    // Another volume, or a file that is open on Windows.
    else if (isElsewhere && !isRenamed) rmSync(old.file, { force: true });
    // The vault that it leaves may have counted it, also while the meeting ran.
    if (old && old.vault !== vault) forget(old.vault, meeting, handOver);
    written.set(file, next?.isShared ? 0 : text.length);
    return { vault: basename(vault), file: basename(file) };
  }

  function syncMeeting(meeting: MeetingRecord): VaultNote | null {
    if (meeting.status === "done" && meeting.summary) {
      const note = write(meeting);
      rebuilds.ask(join(root, note.vault));
      return note;
    }
    const old = meeting.summary ? undefined : ownNote(meeting);
    if (old) {
      handOver(old);
      forget(old.vault, meeting, handOver);
    }
    return null;
  }

  /** The rest of the vault follows when the meeting is finished. */
  const syncLive = (meeting: MeetingRecord): VaultNote | null =>
    meeting.status === "recording" || meeting.status === "interrupted" ? write(meeting) : null;

  /** Answers whether there was a note. Fails while nobody can tell. */
  async function removeMeeting(meeting: Noted): Promise<boolean> {
    const place = notePath(root, meeting.vaultNote);
    if (place && !existsSync(join(place.vault, "Meetings"))) throw new Error("the vault is away");
    const note = ownNote(meeting);
    if (!note) return false;
    await throwAway(note);
    forget(note.vault, meeting, throwAway);
    return true;
  }

  /** A thousand notes are as long as they were a moment ago: reading each for changes would take a while. */
  const isShared = (file: string, text: string): boolean =>
    written.get(file) !== text.length && isEdited(text);

  function handOver(note: Note): void {
    if (isTheirs(note)) writeShared(note.file, handedOver(note.text), note.text);
    else rmSync(note.file);
  }

  async function throwAway(note: Note): Promise<void> {
    if (isTheirs(note)) await trash(note.file);
    else rmSync(note.file);
  }

  function forget(vault: string, { id }: Noted, leave: Leave): void {
    left.set(vault, (left.get(vault) ?? new Map<string, Leave>()).set(id, leave));
    rebuilds.ask(vault);
  }

  /** Other computers that share the vault, and its owner, copy notes: with its own note a meeting's copies go. */
  function* takeCopies(vault: string): Generator<void> {
    const gone = left.get(vault) ?? new Map<string, Leave>();
    for (const file of gone.size > 0 ? noteFilesIn(vault) : []) {
      const text = textAt(file) ?? "";
      const leave = gone.get(idIn(text));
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
    holdRebuilds: rebuilds.hold,
  } satisfies VaultHooks;
  return { hooks, settled: rebuilds.settled, stop: rebuilds.stop };
}

function atOnce<Result>(work: Generator<void, Result>): Result {
  for (;;) {
    const { done, value } = work.next();
    if (done) return value;
  }
}

/** Which meeting a note belongs to is told by the id in it, never by its name. */
const idIn = (text: string): string => textProperty(propertiesIn(text).get("id"));

/** Whether somebody else has written in a note. */
const isTheirs = ({ text, past }: Note): boolean => isEdited(text, past);

/** Many a note has yet to be written, and a look costs less than an error. */
const textAt = (file: string) => (existsSync(file) ? textIn(file) : undefined);

type Place = { file: string; text?: string | undefined };

/** Two meetings of one minute may have one title: the second takes a name of its own, and keeps it. */
function freePlaceFor(folder: string, meeting: MeetingRecord, present: Place | undefined): Place {
  const wanted = join(folder, noteNameOf(meeting));
  if (present?.file.startsWith(wanted) && /^(?: \(\d+\))?\.md$/.test(present.file.slice(wanted.length)))
    return present;
  for (let n = 1; ; n++) {
    const file = `${wanted}${n === 1 ? "" : ` (${n})`}.md`;
    const text = textAt(file);
    // A full disk may have left an empty one.
    if (!text || idIn(text) === meeting.id) return { file, text };
  }
}

function isSameFile(a: string, b: string): boolean {
  const [one, other] = [a, b].map((file) => attempt(() => statSync(file, { bigint: true })));
  return one !== undefined && one.dev === other?.dev && one.ino === other.ino;
}
