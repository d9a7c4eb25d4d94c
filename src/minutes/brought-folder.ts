import { dirname } from "node:path";
import type { MeetingRecord } from "../record/index.ts";
import { folderBelow, folderOf, ownDocuments } from "./documents.ts";
import { folderFor } from "./layout.ts";
import type { MinutesStore } from "./store.ts";
import { soundIn, takeWords } from "./take-words.ts";

/**
 * The account brings a meeting's minutes to each computer, but not what was said. That comes with the meeting's folder, where
 * a service syncs it: mostly some minutes later, sometimes days.
 */

const DAY_MS = 24 * 60 * 60 * 1000;

type Layout = Pick<MinutesStore, "exportRoot" | "isFlat">;

/** Where another computer has put the folder of a meeting that has none here yet. */
function broughtFolder(store: Layout, meeting: MeetingRecord): string | undefined {
  const base = store.exportRoot();
  if (!base) return undefined;
  // Where the meeting was recorded it may have been another day.
  const days = [0, -DAY_MS, DAY_MS].map((ms) =>
    dirname(folderFor(base, { ...meeting, startedAt: meeting.startedAt + ms }, store.isFlat())),
  );
  for (const day of new Set(days)) {
    const folder = folderBelow(day, meeting);
    if (folder) return folder;
  }
  return undefined;
}

/** A meeting that comes from the account, as its own document here has it, with all that was said. */
export function broughtMeeting(store: Layout, meeting: MeetingRecord): MeetingRecord | undefined {
  const folder = broughtFolder(store, meeting);
  const [document] = folder ? ownDocuments(folder, meeting) : [];
  if (!folder || !document) return undefined;
  const audio = soundIn(folder);
  return { ...document.read(), exportDir: folder, ...(audio && { audio }) };
}

/** The account's copy takes over the meeting's folder, and the words in it. Answers whether there was any news. */
export function joinFolder(store: Layout, meeting: MeetingRecord): boolean {
  if (!meeting.fromServer) return false;
  const folder = folderOf(meeting) ?? broughtFolder(store, meeting);
  const [document] = folder ? ownDocuments(folder, meeting) : [];
  if (!folder || !document) return false;
  const isMoved = folder !== meeting.exportDir;
  const documented = document.read();
  const { timezone } = documented;
  if (isMoved) Object.assign(meeting, { exportDir: folder, ...(timezone && { timezone }) });
  return takeWords(meeting, documented, folder) || isMoved;
}

/** Another computer has recorded the meeting, and may bring its folder. */
export const mayCome = (store: Pick<MinutesStore, "bringsFolder">, meeting: MeetingRecord): boolean =>
  meeting.fromServer === true && store.bringsFolder(meeting);

/** The folder may still come, and one made here before would be in its way. */
export const awaitsFolder = (store: Pick<MinutesStore, "bringsFolder">, meeting: MeetingRecord): boolean =>
  meeting.arrivedAt !== undefined && mayCome(store, meeting);
