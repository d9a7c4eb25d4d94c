import { ENOUGH_WORDS, unreadNote } from "../meetings/index.ts";
import type { MeetingRecord } from "../record/index.ts";
import type { DesktopWords } from "../words/desktop.ts";
import type { Language } from "../words/language.ts";
import { minutesReadyWords } from "../words/minutes-ready.ts";
import { createAnnouncer, readyNotice } from "./minutes-ready.ts";

type FinishedNoticeDeps = {
  words(): DesktopWords;
  lang(): Language;
  say(sentence: string): string;
  /** `inPill`: what the pill says, which lets clicks through. */
  meetingNote(title: string, body: string, id: string, inPill?: string): void;
  /** The person has asked for this meeting's minutes since the application started. */
  isAskedFor(id: string): boolean;
  now(): number;
};

/** After days without a connection the minutes of all of them come at once: old meetings say nothing by themselves. */
const NEWS_MS = 24 * 3_600_000;

/** One notice for a finished meeting: its minutes are ready, or why there are none. */
export function createFinishedNotice({ words, lang, say, meetingNote, ...deps }: FinishedNoticeDeps) {
  const announcer = createAnnouncer();
  return (meeting: MeetingRecord): void => {
    const { id, startedAt, elapsed, summary, pending, error } = meeting;
    const isOld = startedAt + elapsed * 1000 < deps.now() - NEWS_MS;
    if (meeting.quiet || (isOld && !deps.isAskedFor(id))) return;
    const note = (title: string, body: string) => meetingNote(title, body, id);
    if (summary) {
      // While new minutes are held back there are only the old ones, which are no news.
      if (pending || !announcer.shouldNotify(meeting)) return;
      const ready = readyNotice(meeting, lang());
      const body = [ready.body, say(unreadNote(meeting))].filter(Boolean).join(" ");
      meetingNote(ready.title, body, id, body.replace(` ${minutesReadyWords(lang()).click}`, ""));
      return;
    }
    const title = meeting.title;
    const minutes = Math.max(1, Math.round(elapsed / 60));
    const said = words();
    if (pending === "local") note(said.holdTitle, said.holdBody(title, minutes));
    else if (pending) note(said.decideTitle, said.decideBody(title, minutes));
    else if (error) {
      // Minutes that could not be written are no sign of a short meeting.
      const isShort = meeting.words < ENOUGH_WORDS;
      const body = said.shortBody(title, minutes, say(error));
      note(isShort ? said.shortTitle(meeting.words) : said.savedTitle, body);
    } else note(said.savedTitle, said.savedBody(title, minutes));
  };
}
