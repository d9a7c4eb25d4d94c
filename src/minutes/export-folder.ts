import {
  constants,
  copyFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  renameSync,
  rmdirSync,
  rmSync,
} from "node:fs";
import { basename, dirname, join } from "node:path";
import { attempt } from "../base/attempt.ts";
import { faultOf } from "../base/error-message.ts";
import { isInside } from "../base/is-inside.ts";
import type { MeetingRecord } from "../record/index.ts";
import { folderFor, orgFolder, rootOf } from "./layout.ts";
import { leftCopy } from "./left-copy.ts";
import { writeFiles } from "./own-files.ts";
import { holderOf, ownFolder, tidyUnfinished } from "./own-folder.ts";
import type { MinutesStore } from "./store.ts";
import { soundIn } from "./take-words.ts";

type Store = Pick<
  MinutesStore,
  | "exportRoot"
  | "exportBases"
  | "isFlat"
  | "vault"
  | "dir"
  | "list"
  | "save"
  | "due"
  | "writeDoc"
  | "reindex"
  | "options"
>;

/**
 * Writes the meeting's folder for people, moving it first when its title, organisation or base has changed. Files that
 * are still due afterwards, as a vault's note is when its drive is away, leave `exportDue` on the record.
 */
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

  meeting.exportDir = target;
  // By the document before, the vault tells whether somebody has written in an old note.
  const isNoted = syncVault(store, meeting);
  writeFiles(store, target, meeting);
  const spare = placeAudio(meeting, target);
  tidyUnfinished(target);
  if (isNoted) delete meeting.exportDue;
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

/**
 * The folder of a meeting below the base. Two meetings of one minute may have one title, also those of two colleagues
 * who share the base: the second takes a name of its own, or they would overwrite each other.
 */
function freeFolderFor(
  store: Pick<MinutesStore, "isFlat" | "list">,
  base: string,
  meeting: MeetingRecord,
  present = ownFolder(meeting),
  isFree = (folder: string) => holderOf(folder, meeting) !== "other",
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
    if (!owned.has(name(folder)) && isFree(folder)) return folder;
  }
}

/** The folder of a meeting that begins: whatever lies in another one is somebody else's. */
export const newFolderFor = (
  store: Pick<MinutesStore, "isFlat" | "list">,
  base: string,
  meeting: MeetingRecord,
): string =>
  freeFolderFor(store, base, meeting, undefined, (folder) => !attempt(() => readdirSync(folder))?.length);

function moveFolder(store: Store, meeting: MeetingRecord, old: string, target: string): void {
  mkdirSync(dirname(target), { recursive: true });
  const isMoved = attempt(() => renameSync(old, target) ?? true);
  const left = isMoved ? undefined : leftCopy(old);
  // The time of a file tells whether a person has changed it.
  if (left) cpSync(old, target, { recursive: true, preserveTimestamps: true });
  const before = meeting.exportDir;
  meeting.exportDir = target;
  // The record may still name the folder as it was called before somebody renamed it.
  if (meeting.audio && [old, before].includes(dirname(meeting.audio)))
    meeting.audio = join(target, basename(meeting.audio));
  store.save(meeting, false);
  if (left) store.due.removeCopy(meeting, left);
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
    meeting.audio = soundIn(target) ?? source;
    return;
  }
  const temporary = `${place}.${process.pid}.tmp`;
  try {
    rmSync(temporary, { force: true });
    copyFileSync(source, temporary, constants.COPYFILE_FICLONE | constants.COPYFILE_EXCL);
    renameSync(temporary, place);
  } catch {
    rmSync(temporary, { force: true });
    return;
  }
  meeting.audio = place;
  return source;
}

/** Answers whether the meeting's note is as it should be. */
function syncVault({ vault, options }: Store, meeting: MeetingRecord): boolean {
  if (!vault.vaultSync) return true;
  try {
    const note = vault.vaultSync(meeting);
    if (note) meeting.vaultNote = note;
    else if (!meeting.summary) delete meeting.vaultNote;
    return true;
  } catch (error) {
    options.log({ ev: "vault-sync-failed", id: meeting.id, error: faultOf(error, 120) });
    return false;
  }
}
