import { existsSync, renameSync, rmSync, statSync } from "node:fs";
import { basename, join } from "node:path";
import { attempt } from "../base/attempt.ts";
import { faultOf } from "../base/error-message.ts";
import type { VaultHooks } from "../minutes/index.ts";
import type { MeetingRecord, VaultNote } from "../record/index.ts";
import { rebuild, topicsIn } from "./hubs.ts";
import { noteFilesIn, propertiesIn, textProperty } from "./read-note.ts";
import { createRebuilds } from "./rebuilds.ts";
import { findRegion, setRegion } from "./regions.ts";
import { textIn, writeOwn } from "./vault-files.ts";
import { ensureVault, notePath, vaultNameOf } from "./vault-layout.ts";
import { meetingNote, noteNameOf } from "./vault-note.ts";

export type VaultsDeps = {
  /** Holds the vaults. */
  root: string;
  home: string;
  log(record: { ev: string } & Record<string, unknown>): void;
};

export const MAX_KNOWN = 40;

/** What tells a meeting's note. */
type Noted = Pick<MeetingRecord, "id" | "vaultNote">;

/** The owner's vaults: each meeting has one note in that of its organisation, and the rest of a vault follows. */
export function createVaults({ root, home, log }: VaultsDeps) {
  /** As the last rebuild of each vault found them: a thousand notes take a while to read. */
  const topics = new Map<string, string[]>();
  const rebuilds = createRebuilds({
    *rebuild(vault) {
      topics.set(vault, yield* rebuild(vault));
    },
    onFailure: (error) => log({ ev: "vault-sync-failed", error: faultOf(error, 120) }),
  });

  /** The vaults that were looked after in this run, those that it began, and every note that it wrote. */
  const made = new Set<string>();
  const begun = new Set<string>();
  const written = new Set<string>();

  /**
   * The meeting's own note. Anybody may have put another in the place that the record names, and in Obsidian a new
   * heading is a new file name.
   */
  function ownNote(meeting: Noted) {
    const place = notePath(root, meeting.vaultNote);
    if (!place) return undefined;
    const { vault } = place;
    const noteAt = (file: string) => {
      const text = textAt(file);
      return text !== undefined && isNoteOf(text, meeting) ? { vault, file, text } : undefined;
    };
    const named = noteAt(place.file);
    // A record may name a note of another vault's root: it was never here.
    if (named || (begun.has(vault) && !written.has(place.file))) return named;
    for (const file of noteFilesIn(vault)) {
      const renamed = noteAt(file);
      if (renamed) return renamed;
    }
    return undefined;
  }

  function write(meeting: MeetingRecord): VaultNote {
    const vault = join(root, vaultNameOf(meeting));
    if (!made.has(vault) || !existsSync(join(vault, "Meetings"))) {
      if (!existsSync(vault)) begun.add(vault);
      ensureVault(vault);
    }
    made.add(vault);
    const old = ownNote(meeting);
    const { file, text: there } = freePlaceFor(join(vault, "Meetings"), meeting, old);
    const moves = old !== undefined && old.file !== file;
    // The vault that it leaves may have counted it, also while the meeting ran.
    if (old && old.vault !== vault) rebuilds.ask(old.vault);
    const isMoved = moves && attempt(() => renameSync(old.file, file) ?? true);
    const before = isMoved ? old.text : there;
    const related = findRegion(before ?? "", "related")?.body ?? "";
    writeOwn(file, setRegion(meetingNote(meeting, home), "related", related), before);
    // Another volume, or a file that is open on Windows. Two names that differ only in capitals may be one file.
    if (moves && !isMoved && !isSameFile(old.file, file)) rmSync(old.file, { force: true });
    written.add(file);
    return { vault: basename(vault), file: basename(file) };
  }

  function syncMeeting(meeting: MeetingRecord): VaultNote | null {
    if (meeting.status !== "done" || !meeting.summary) return null;
    const note = write(meeting);
    rebuilds.ask(join(root, note.vault));
    return note;
  }

  /** The rest of the vault follows when the meeting is finished. */
  const syncLive = (meeting: MeetingRecord): VaultNote | null =>
    meeting.status === "recording" || meeting.status === "interrupted" ? write(meeting) : null;

  /** Answers whether there was a note. Fails while nobody can tell. */
  function removeMeeting(meeting: Noted): boolean {
    const place = notePath(root, meeting.vaultNote);
    if (place && !existsSync(join(place.vault, "Meetings"))) throw new Error("the vault is away");
    const note = ownNote(meeting);
    if (!note) return false;
    rmSync(note.file);
    rebuilds.ask(note.vault);
    return true;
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

/** Which meeting a note belongs to is told by the id in it, never by its name. */
const isNoteOf = (text: string, { id }: Noted): boolean => textProperty(propertiesIn(text).get("id")) === id;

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
    if (!text || isNoteOf(text, meeting)) return { file, text };
  }
}

function isSameFile(a: string, b: string): boolean {
  const [one, other] = [a, b].map((file) => attempt(() => statSync(file, { bigint: true })));
  return one !== undefined && one.dev === other?.dev && one.ino === other.ino;
}
