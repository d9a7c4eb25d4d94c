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
import type { MinutesStore } from "./store.ts";

type Store = Pick<
  MinutesStore,
  "exportRoot" | "isFlat" | "vault" | "dir" | "list" | "save" | "writeDoc" | "reindex" | "options"
>;

/** Writes the meeting's folder for people, moving it first when its title, organisation or base has changed. */
export function exportMeeting(store: Store, meeting: MeetingRecord): void {
  const base = store.exportRoot();
  if (!base) return;
  const old = meeting.exportDir;
  const target = freeFolderFor(store, base, meeting);
  if (old && old !== target && existsSync(old)) moveFolder(store, meeting, old, target);
  mkdirSync(target, { recursive: true });
  const org = orgFolder(base, meeting, store.isFlat());
  if (org !== base) store.vault.ensureOrgVault?.(org);

  writeMinutes(target, meeting);
  meeting.exportDir = target;
  store.writeDoc(meeting);
  atomicWrite(join(target, "Transcript.md"), transcriptMd(meeting, transcriptLines(meeting)));
  const spare = placeAudio(meeting, target);
  syncVault(store, meeting);
  // The store's own copy of the audio goes, and only once the saved record names the new one. A file that lay beside
  // an opened document is the person's.
  if (store.save(meeting, false) && spare && isInside(store.dir(meeting.id), spare))
    rmSync(spare, { force: true });
  store.reindex([rootOf(target), rootOf(old)]);
}

const FAILED = { save: "Could not save to your meetings folder: ", move: "Could not move the meeting: " };
const SAID = new RegExp(`\\s*(?:${Object.values(FAILED).join("|")}).*`, "s");

/** What the last export had to say is no longer true when the next one begins. */
export function forgetFailedExport(meeting: MeetingRecord): void {
  meeting.error = (meeting.error ?? "").replace(SAID, "");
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
 * The folder of a meeting below the base. Two meetings of one minute may have one title: the second takes a
 * name of its own, or they would overwrite each other.
 */
export function freeFolderFor(
  store: Pick<MinutesStore, "isFlat" | "list">,
  base: string,
  meeting: MeetingRecord,
): string {
  const wanted = folderFor(base, meeting, store.isFlat());
  const { exportDir = "" } = meeting;
  // A name once taken stays, also when the plain one becomes free.
  if (exportDir.startsWith(wanted) && /^(?: \(\d+\))?$/.test(exportDir.slice(wanted.length)))
    return exportDir;
  if (!existsSync(wanted)) return wanted;
  // Most file systems don't tell capitals from small letters.
  const name = (folder: string) => folder.normalize().toLowerCase();
  const owned = new Set(
    store.list().flatMap(({ id, exportDir }) => (exportDir && id !== meeting.id ? [name(exportDir)] : [])),
  );
  if (!owned.has(name(wanted))) return wanted;
  for (let n = 2; ; n++) {
    const folder = `${wanted} (${n})`;
    if (!owned.has(name(folder)) && !existsSync(folder)) return folder;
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
  meeting.exportDir = target;
  if (meeting.audio && dirname(meeting.audio) === old) meeting.audio = join(target, basename(meeting.audio));
  const saved = store.save(meeting, false);
  try {
    if (copied && saved) rmSync(old, { recursive: true, force: true });
  } catch (error) {
    store.options.log({ ev: "meeting-old-folder-left", id: meeting.id, error: faultOf(error, 120) });
  }
  // The month and the year that it leaves go when they are empty now.
  if (rootOf(old))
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
