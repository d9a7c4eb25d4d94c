import type { Meetings } from "../meetings/index.ts";
import type { Engine } from "../platform/index.ts";
import {
  createFinishedNotice,
  type MeetingWindow,
  type ShellNotifications,
  type ShellTray,
} from "../shell/index.ts";
import { BROKEN_TEXT, WAIT_TEXT, waitLines } from "../words/missing-transcript.ts";
import type { Run } from "./run.ts";

type Needs = {
  store: Meetings;
  engine: Engine;
  tray: ShellTray;
  notifications: ShellNotifications;
  meetingWindow: MeetingWindow;
  /** Short automatic recordings: their page opens only if they are kept at their end. */
  pendingOpen: Set<string>;
  openEnded(id: string): void;
};

/** Shows what happens to the meetings: on the meeting's page, in the tray and in notices. */
export function showMeetingNews(
  run: Run,
  { store, engine, tray, notifications, meetingWindow, pendingOpen, openEnded }: Needs,
) {
  const { meetingNote } = notifications;
  const tellFinished = createFinishedNotice({
    words: run.words,
    lang: run.lang,
    say: run.say,
    meetingNote,
    isAskedFor: (id) => store.askedFor.has(id),
    now: run.clock.now,
  });

  store.on("update", (meeting) => {
    meetingWindow.sendCanvas(meeting);
    tray.menuSoon();
    run.marker.setRecording(store.active());
  });
  store.on("removed", () => {
    tray.menuSoon();
    run.marker.setRecording(store.active());
  });
  store.on("tick", (meeting) => {
    meetingWindow.sendCanvas(meeting);
    tray.showTip();
  });
  store.on("waiting", (meeting) => {
    tray.buildMenu();
    const { savedBroken, savedWaiting } = run.words();
    const title = meeting.error === BROKEN_TEXT ? savedBroken : savedWaiting;
    const lines = waitLines(meeting.error || WAIT_TEXT, engine.status()).map(run.say);
    meetingNote(title, `${meeting.title}. ${lines.join(" ")}`, meeting.id);
  });
  store.on("engine-problem", engine.report);
  store.on("engine-ok", engine.clear);
  store.on("done", (meeting) => {
    run.diag.finished(meeting);
    meetingWindow.sendCanvas(meeting);
    tray.menuSoon();
    tellFinished(meeting);
    if (pendingOpen.delete(meeting.id)) openEnded(meeting.id);
  });
  store.on("discarded", (id) => {
    const { discardedTitle, discardedBody } = run.words();
    meetingNote(discardedTitle, discardedBody);
    pendingOpen.delete(id);
    meetingWindow.closeFor(id);
    tray.buildMenu();
  });
}
