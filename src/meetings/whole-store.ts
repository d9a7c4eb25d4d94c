import { existsSync, readdirSync } from "node:fs";
import { attempt } from "../base/attempt.ts";
import { deferIndexes } from "../minutes/index.ts";
import { isAtWork } from "../record/index.ts";
import { meetingsWhere } from "./meeting-list.ts";
import type { Meetings } from "./meetings.ts";
import { takeUpSound } from "./sound-on-disk.ts";

/** The application had stopped while it was busy with these meetings. */
export function markInterrupted(store: Meetings): void {
  for (const meeting of meetingsWhere(store, ({ status }) => isAtWork(status))) {
    meeting.status = "interrupted";
    attempt(() => takeUpSound(store, meeting));
    const card = meeting.followup;
    if (card && !card.final) {
      if (card.at) card.final = true;
      else delete meeting.followup;
    }
    store.save(meeting, false);
  }
}

/** The live minutes of an interrupted meeting are written again, so that they no longer read as live. */
export function tidyInterrupted(store: Meetings): void {
  for (const meeting of meetingsWhere(store, ({ status }) => status === "interrupted"))
    if (meeting.liveDir) store.writeLive(meeting);
}

/** Gives every exported meeting that has none its portable document. */
export function ensureDocs(store: Meetings): void {
  const found = meetingsWhere(store, ({ status, exportDir }) => status === "done" && lacksDoc(exportDir));
  for (const meeting of found)
    attempt(() => {
      store.writeDoc(meeting);
      store.options.log({ ev: "meeting-doc-added", id: meeting.id });
    });
}

/** Exports every finished meeting anew, after the person has chosen another folder for them. */
export async function reexportAll(store: Meetings): Promise<void> {
  const rebuildIndexes = deferIndexes(store);
  for (const { id, status, exportDir } of store.list()) {
    if (status !== "done" || !exportDir) continue;
    attempt(() => store.exportMeeting(store.load(id)));
    // Years of meetings may move to another disk: the application stays awake meanwhile.
    await new Promise((next) => setImmediate(next));
  }
  rebuildIndexes();
}

function lacksDoc(folder: string | undefined): boolean {
  if (!folder || !existsSync(folder)) return false;
  return !readdirSync(folder).some((name) => name.endsWith(".meeting"));
}
