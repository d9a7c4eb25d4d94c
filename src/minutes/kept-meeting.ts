import { closeSync, openSync, readdirSync, readSync } from "node:fs";
import { dirname, join } from "node:path";
import { attempt } from "../base/attempt.ts";
import type { MeetingRecord } from "../record/index.ts";
import { importable } from "./import-guard.ts";
import { folderFor } from "./layout.ts";
import { documentsIn, type OwnDocument, ownDocument } from "./own-folder.ts";
import type { MinutesStore } from "./store.ts";
import { soundIn } from "./take-words.ts";

const DAY_MS = 24 * 60 * 60 * 1000;

type Store = Pick<MinutesStore, "exportRoot" | "isFlat">;

/**
 * A meeting of the account as its own document among the exported ones has it, with all that was said: the folder came
 * from another computer, or is shared with one.
 */
export function keptMeeting(store: Store, meeting: MeetingRecord): MeetingRecord | undefined {
  const document = keptDocument(store, meeting);
  if (!document) return undefined;
  const folder = dirname(document.file);
  const audio = soundIn(folder);
  return {
    ...importable(meeting.id, document.meeting),
    exportDir: folder,
    ...(audio && { audio }),
  };
}

export function keptDocument(store: Store, meeting: MeetingRecord): OwnDocument | undefined {
  const base = store.exportRoot();
  if (!base) return undefined;
  const at = (startedAt: number) => folderFor(base, { ...meeting, startedAt }, store.isFlat());
  const { startedAt } = meeting;
  const expected = at(startedAt);
  // Somebody may have renamed the folder, and where the meeting was recorded it may have been another day.
  const days = new Set([startedAt, startedAt - DAY_MS, startedAt + DAY_MS].map((ms) => dirname(at(ms))));
  return ownDocument(expected, meeting) ?? [...days].map((day) => documentBelow(day, meeting)).find(Boolean);
}

function documentBelow(day: string, meeting: MeetingRecord): OwnDocument | undefined {
  for (const name of attempt(() => readdirSync(day)) ?? []) {
    const folder = join(day, name);
    const mayHold = documentsIn(folder).some((file) => mayBeOf(join(folder, file), meeting));
    const document = mayHold && ownDocument(folder, meeting);
    if (document) return document;
  }
  return undefined;
}

/** A document begins with its meeting's id: to read each one whole would take too long. */
function mayBeOf(file: string, { id }: MeetingRecord): boolean {
  const head = attempt(() => {
    const bytes = Buffer.alloc(1024);
    const handle = openSync(file, "r");
    try {
      return bytes.toString("utf8", 0, readSync(handle, bytes, 0, bytes.length, 0));
    } finally {
      closeSync(handle);
    }
  });
  const first = head?.match(/"meeting":\{"id":"([^"\\]*)"/)?.[1];
  return first === undefined || first === id;
}
