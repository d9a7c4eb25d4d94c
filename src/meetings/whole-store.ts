import { existsSync, readdirSync } from "node:fs";
import type { MeetingRecord, MeetingStatus } from "../record/index.ts";
import type { Meetings } from "./meetings.ts";

/** The application had stopped while it was busy with these meetings. */
export function markInterrupted(store: Meetings): void {
  each(store, ["recording", "transcribing", "summarizing"], (meeting) => {
    meeting.status = "interrupted";
    const card = meeting.followup;
    if (card && !card.final) {
      if (card.at) card.final = true;
      else delete meeting.followup;
    }
    store.save(meeting, false);
  });
}

/** The live minutes of an interrupted meeting are written again, so that they no longer read as live. */
export function tidyInterrupted(store: Meetings): void {
  each(store, ["interrupted"], (meeting) => {
    if (meeting.liveDir) store.writeLive(meeting);
  });
}

/** Gives every exported meeting that has none its portable document. */
export function ensureDocs(store: Meetings): void {
  each(store, ["done"], (meeting) => {
    const folder = meeting.exportDir;
    if (!folder || !existsSync(folder)) return;
    if (readdirSync(folder).some((name) => name.endsWith(".meeting"))) return;
    store.writeDoc(meeting);
    store.options.log({ ev: "meeting-doc-added", id: meeting.id });
  });
}

export function reexportAll(store: Meetings): void {
  each(store, ["done"], (meeting) => {
    if (meeting.exportDir) store.exportMeeting(meeting);
  });
}

/** One meeting that can't be read or written costs itself only. */
function each(store: Meetings, statuses: MeetingStatus[], run: (meeting: MeetingRecord) => void): void {
  for (const row of store.list()) {
    if (!(statuses as string[]).includes(row.status)) continue;
    try {
      run(store.load(row.id));
    } catch {}
  }
}
