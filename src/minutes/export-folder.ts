import {
  constants,
  copyFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  renameSync,
  rmdirSync,
  rmSync,
} from "node:fs";
import { basename, dirname, join } from "node:path";
import { atomicWrite } from "../base/atomic-write.ts";
import { attempt } from "../base/attempt.ts";
import { faultOf, messageOf } from "../base/error-message.ts";
import { isInside } from "../base/is-inside.ts";
import type { MeetingRecord } from "../record/index.ts";
import { folderFor, orgFolder, rootOf } from "./layout.ts";
import { frontMatter, toMarkdown, transcriptLines, transcriptMd } from "./minutes-markdown.ts";
import { holderOf, ownFolder, tidyUnfinished } from "./own-folder.ts";
import type { MinutesStore } from "./store.ts";

type Store = Pick<
  MinutesStore,
  | "exportRoot"
  | "exportBases"
  | "isFlat"
  | "vault"
  | "dir"
  | "list"
  | "save"
  | "writeDoc"
  | "reindex"
  | "options"
>;

/**
 * A record that is about to be saved says so when its files are yet to follow: a run that ends between the two leaves
 * it to the next start.
 */
export function markExportDue(store: Pick<MinutesStore, "exportRoot">, meeting: MeetingRecord): void {
  if (store.exportRoot()) meeting.exportDue = true;
}

/** Writes the meeting's folder for people, moving it first when its title, organisation or base has changed. */
export function exportMeeting(store: Store, meeting: MeetingRecord): void {
  const base = store.exportRoot();
  if (!base) return;
  store.exportBases.use(base);
  const old = ownFolder(meeting);
  const target = freeFolderFor(store, base, meeting, old);
  if (old && old !== target) moveFolder(store, meeting, old, target);
  mkdirSync(target, { recursive: true });
  const org = orgFolder(base, meeting, store.isFlat());
  if (org !== base) store.vault.ensureOrgVault?.(org);

  writeMinutes(target, meeting);
  meeting.exportDir = target;
  store.writeDoc(meeting);
  atomicWrite(join(target, "Transcript.md"), transcriptMd(meeting, transcriptLines(meeting)));
  const spare = placeAudio(meeting, target);
  tidyUnfinished(target);
  syncVault(store, meeting);
  delete meeting.exportDue;
  delete meeting.liveDir;
  // The store's own copy of the audio goes, and only once the saved record names the new one. A file that lay beside
  // an opened document is the person's.
  if (store.save(meeting, false) && spare && isInside(store.dir(meeting.id), spare))
    rmSync(spare, { force: true });
  store.reindex([rootOf(target), ourRootOf(store, old)]);
}

/** Where somebody opened a document, the surroundings are the person's: only our own bases are indexed and tidied. */
function ourRootOf({ exportBases }: Pick<Store, "exportBases">, folder: string | undefined): string | null {
  const root = rootOf(folder);
  return root && exportBases.hold(root) ? root : null;
}

const FAILED = { save: "Could not save to your meetings folder: ", move: "Could not move the meeting: " };

/** What the last export had to say is no longer true when the next one begins. */
export function forgetFailedExport(meeting: MeetingRecord): void {
  const error = meeting.error ?? "";
  const said = Object.values(FAILED).flatMap((text) => (error.includes(text) ? [error.indexOf(text)] : []));
  meeting.error = said.length > 0 ? error.slice(0, Math.min(...said)).trimEnd() : error;
}

export function sayFailedExport(meeting: MeetingRecord, what: keyof typeof FAILED, error: unknown): void {
  meeting.error =
    `${meeting.error} ${FAILED[what]}${messageOf(error, what === "move" ? 100 : 120)}`.trimStart();
}

/** Minutes.md, as every export and every ticked task writes it. */
export function writeMinutes(folder: string, meeting: MeetingRecord): void {
  atomicWrite(join(folder, "Minutes.md"), frontMatter(meeting) + toMarkdown(meeting, { transcript: false }));
}

/**
 * The folder of a meeting below the base. Two meetings of one minute may have one title, also those of two colleagues
 * who share the base: the second takes a name of its own, or they would overwrite each other.
 */
export function freeFolderFor(
  store: Pick<MinutesStore, "isFlat" | "list">,
  base: string,
  meeting: MeetingRecord,
  present = ownFolder(meeting),
): string {
  const wanted = folderFor(base, meeting, store.isFlat());
  // A name once taken stays, also when the plain one becomes free.
  if (present?.startsWith(wanted) && /^(?: \(\d+\))?$/.test(present.slice(wanted.length))) return present;
  if (!existsSync(wanted)) return wanted;
  // Most file systems don't tell capitals from small letters.
  const name = (folder: string) => folder.normalize().toLowerCase();
  const owned = new Set(
    store.list().flatMap(({ id, exportDir }) => (exportDir && id !== meeting.id ? [name(exportDir)] : [])),
  );
  for (let n = 1; ; n++) {
    const folder = n === 1 ? wanted : `${wanted} (${n})`;
    if (!owned.has(name(folder)) && holderOf(folder, meeting) !== "other") return folder;
  }
}

function moveFolder(store: Store, meeting: MeetingRecord, old: string, target: string): void {
  mkdirSync(dirname(target), { recursive: true });
  let copied = false;
  try {
    renameSync(old, target);
  } catch {
    // Another volume, or a file that is open on Windows.
    cpSync(old, target, { recursive: true });
    copied = true;
  }
  const before = meeting.exportDir;
  meeting.exportDir = target;
  // The record may still name the folder as it was called before somebody renamed it.
  if (meeting.audio && [old, before].includes(dirname(meeting.audio)))
    meeting.audio = join(target, basename(meeting.audio));
  const saved = store.save(meeting, false);
  try {
    if (copied && saved) rmSync(old, { recursive: true, force: true });
  } catch (error) {
    store.options.log({ ev: "meeting-old-folder-left", id: meeting.id, error: faultOf(error, 120) });
  }
  // The month and the year that it leaves go when they are empty now.
  if (ourRootOf(store, old))
    for (const folder of [dirname(old), dirname(dirname(old))]) attempt(() => rmdirSync(folder));
}

/** Copies the audio into the folder. Answers the file that is then to spare; a failure leaves all as it was. */
function placeAudio(meeting: MeetingRecord, target: string): string | undefined {
  const source = meeting.audio;
  const place = join(target, "Audio.m4a");
  if (!source || isInside(target, source)) return;
  if (!existsSync(source)) {
    if (existsSync(place)) meeting.audio = place;
    return;
  }
  const temporary = `${place}.${process.pid}.tmp`;
  try {
    copyFileSync(source, temporary, constants.COPYFILE_FICLONE);
    renameSync(temporary, place);
  } catch {
    rmSync(temporary, { force: true });
    return;
  }
  meeting.audio = place;
  return source;
}

function syncVault({ vault, options }: Store, meeting: MeetingRecord): void {
  if (!vault.vaultSync) return;
  try {
    const note = vault.vaultSync(meeting);
    if (note) meeting.vaultNote = note;
    else if (!meeting.summary && meeting.vaultNote) {
      vault.vaultRemove?.(meeting);
      delete meeting.vaultNote;
    }
  } catch (error) {
    options.log({ ev: "vault-sync-failed", id: meeting.id, error: faultOf(error, 120) });
  }
}
