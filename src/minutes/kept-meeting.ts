import { dirname } from "node:path";
import type { MeetingRecord } from "../record/index.ts";
import { importable } from "./import-guard.ts";
import { folderFor } from "./layout.ts";
import { documentBelow, type OwnDocument, ownDocument } from "./own-folder.ts";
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
