import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import { atomicWrite } from "../base/atomic-write.ts";
import { isRecord } from "../base/is-record.ts";
import { type MeetingRecord, piecesOf } from "../record/index.ts";
import { exportDirOf, importable } from "./import-guard.ts";
import { sanitize } from "./layout.ts";
import type { MinutesStore } from "./store.ts";

/** A whole meeting as one file, to keep, to mail, and to open again on any computer. */
export type MeetingDocument = {
  format: "quorvel-meeting";
  version: 2;
  meeting: Record<string, unknown>;
};

export function docOf({ exportDir: _, vaultNote: __, ...meeting }: MeetingRecord): MeetingDocument {
  return {
    format: "quorvel-meeting",
    version: 2,
    meeting: {
      ...meeting,
      audio: meeting.audio ? "Audio.m4a" : null,
      segments: piecesOf(meeting).map(({ i, t0, dur, lang, status, lines, pause }) => ({
        i,
        t0,
        dur,
        lang,
        status,
        lines,
        pause,
      })),
    },
  };
}

/** Replaces the document in the meeting's export folder, whatever title it had. */
export function writeDoc(meeting: MeetingRecord): void {
  const folder = meeting.exportDir;
  if (!folder || !existsSync(folder)) return;
  // First the old, then the new: a file system that ignores capitals takes two titles for one file.
  for (const name of readdirSync(folder)) {
    if (name.endsWith(".meeting")) rmSync(join(folder, name), { force: true });
  }
  atomicWrite(join(folder, `${sanitize(meeting.title)}.meeting`), JSON.stringify(docOf(meeting)));
}

/** Opens a document. Throws an error that says why it was refused, and then nothing has changed. */
export function importFile(
  store: Pick<MinutesStore, "dir" | "load" | "save" | "exportRoot">,
  path: string,
): MeetingRecord {
  const given = openedMeeting(JSON.parse(readFileSync(path, "utf8")));
  const id = given.id as string;
  const folder = exportDirOf(path, store.exportRoot());

  if (existsSync(join(store.dir(id), "meeting.json"))) {
    const stored = store.load(id);
    if (folder && !(stored.exportDir && existsSync(stored.exportDir))) {
      stored.exportDir = folder;
      store.save(stored, false);
    }
    return stored;
  }

  const audio = join(dirname(resolve(path)), "Audio.m4a");
  const meeting: MeetingRecord = {
    ...importable(given),
    id,
    status: given.status === "done" ? "done" : "interrupted",
    ...(folder ? { exportDir: folder } : {}),
    ...(existsSync(audio) ? { audio } : {}),
  };
  mkdirSync(store.dir(id), { recursive: true });
  store.save(meeting, false);
  return meeting;
}

function openedMeeting(document: unknown): Record<string, unknown> {
  const refused = new Error("not a Quorvel meeting file");
  if (!isRecord(document) || !isRecord(document.meeting) || !document.meeting.id) throw refused;
  if (document.format !== "quorvel-meeting" && document.format !== "keloapp-meeting") throw refused;
  const version = Number(document.version ?? 1);
  if (!Number.isInteger(version) || version < 1) throw refused;
  if (version > 2) throw new Error("this meeting was made by a newer Quorvane");
  return document.meeting;
}
