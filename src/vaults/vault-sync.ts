import { existsSync, renameSync, rmSync, statSync } from "node:fs";
import { basename, join } from "node:path";
import { attempt } from "../base/attempt.ts";
import { faultOf } from "../base/error-message.ts";
import type { VaultHooks } from "../minutes/index.ts";
import type { MeetingRecord, VaultNote } from "../record/index.ts";
import { rebuild } from "./hubs.ts";
import { notesIn, propertiesIn, textProperty } from "./read-note.ts";
import { createRebuilds } from "./rebuilds.ts";
import { findRegion, setRegion } from "./regions.ts";
import { textIn, writeChanged } from "./vault-files.ts";
import { ensureVault, notePath, vaultNameOf } from "./vault-layout.ts";
import { meetingNote, noteNameOf } from "./vault-note.ts";

export type VaultsDeps = {
  /** Holds the vaults. */
  root: string;
  home: string;
  log(record: { ev: string } & Record<string, unknown>): void;
};

export const MAX_KNOWN = 40;

/** The owner's vaults: each meeting has one note in that of its organisation, and the rest of a vault follows. */
export function createVaults({ root, home, log }: VaultsDeps) {
  const rebuilds = createRebuilds({
    rebuild,
    onFailure: (error) => log({ ev: "vault-sync-failed", error: faultOf(error, 120) }),
  });

  /** The note that the record names, if that is this meeting's: anybody may have put another in its place. */
  const ownNote = (meeting: MeetingRecord) => {
    const note = notePath(root, meeting.vaultNote);
    return note && holderOf(note.file, meeting) === "own" ? note : undefined;
  };

  function write(meeting: MeetingRecord): VaultNote {
    const vault = join(root, vaultNameOf(meeting));
    ensureVault(vault);
    const old = ownNote(meeting)?.file;
    const file = freeFileFor(join(vault, "Meetings"), meeting, old);
    const isMoved = old !== undefined && old !== file && attempt(() => renameSync(old, file) ?? true);
    const related = findRegion(textIn(file) ?? "", "related")?.body ?? "";
    writeChanged(file, setRegion(meetingNote(meeting, home), "related", related));
    // Another volume, or a file that is open on Windows. Two names that differ only in capitals may be one file.
    if (old !== undefined && old !== file && !isMoved && !isSameFile(old, file)) rmSync(old, { force: true });
    return { vault: basename(vault), file: basename(file) };
  }

  function syncMeeting(meeting: MeetingRecord): VaultNote | null {
    if (meeting.status !== "done" || !meeting.summary) return null;
    const before = notePath(root, meeting.vaultNote)?.vault;
    const note = write(meeting);
    for (const vault of new Set([join(root, note.vault), before]))
      if (vault && existsSync(vault)) rebuilds.ask(vault);
    return note;
  }

  /** The rest of the vault follows when the meeting is finished. */
  const syncLive = (meeting: MeetingRecord): VaultNote | null =>
    meeting.status === "recording" || meeting.status === "interrupted" ? write(meeting) : null;

  function removeMeeting(meeting: MeetingRecord): boolean {
    const note = ownNote(meeting);
    if (!note) return false;
    rmSync(note.file);
    rebuilds.ask(note.vault);
    return true;
  }

  /** The topics already used in the meeting's vault, the most used first. */
  function knownTopics(meeting: MeetingRecord): string[] {
    const counts = new Map<string, number>();
    for (const { topics } of notesIn(join(root, vaultNameOf(meeting))))
      for (const topic of topics) counts.set(topic, (counts.get(topic) ?? 0) + 1);
    return [...counts]
      .sort(([a, first], [b, second]) => second - first || (a < b ? -1 : 1))
      .slice(0, MAX_KNOWN)
      .map(([topic]) => topic);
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
function holderOf(file: string, { id }: MeetingRecord): "own" | "other" | "free" {
  const text = textIn(file);
  if (text === undefined) return "free";
  return textProperty(propertiesIn(text).get("id")) === id ? "own" : "other";
}

/** Two meetings of one minute may have one title: the second takes a name of its own, and keeps it. */
function freeFileFor(folder: string, meeting: MeetingRecord, present: string | undefined): string {
  const wanted = join(folder, noteNameOf(meeting));
  if (present?.startsWith(wanted) && /^(?: \(\d+\))?\.md$/.test(present.slice(wanted.length))) return present;
  for (let n = 1; ; n++) {
    const file = `${wanted}${n === 1 ? "" : ` (${n})`}.md`;
    if (holderOf(file, meeting) !== "other") return file;
  }
}

function isSameFile(a: string, b: string): boolean {
  const [one, other] = [a, b].map((file) => attempt(() => statSync(file, { bigint: true })));
  return one !== undefined && one.dev === other?.dev && one.ino === other.ino;
}
