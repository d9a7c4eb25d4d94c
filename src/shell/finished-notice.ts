import { ENOUGH_WORDS, unreadNote } from "../meetings/index.ts";
import type { MeetingRecord } from "../record/index.ts";
import type { DesktopWords } from "../words/desktop.ts";
import type { Language } from "../words/language.ts";
import { createAnnouncer, readyNotice } from "./minutes-ready.ts";

type FinishedNoticeDeps = {
  words(): DesktopWords;
  lang(): Language;
  /** A sentence that the record keeps in English, in the chosen language. */
  say(sentence: string): string;
  /** `inPill`: what the pill says, which lets clicks through. */
  meetingNote(title: string, body: string, id: string, inPill?: string): void;
  /** The person has asked for this meeting's minutes since the application started. */
  isAskedFor(id: string): boolean;
  now(): number;
};

/** After days without a connection the minutes of all of them come at once: old meetings say nothing by themselves. */
const NEWS_MS = 24 * 3_600_000;

/** One notice for a finished meeting, outside the app window: its minutes are ready, or why there are none. */
export function createFinishedNotice({ words, lang, say, meetingNote, ...deps }: FinishedNoticeDeps) {
  const announcer = createAnnouncer();
  return (meeting: MeetingRecord): void => {
    const { id, startedAt, elapsed, summary, pending, error } = meeting;
    const isOld = startedAt + elapsed * 1000 < deps.now() - NEWS_MS;
    // `quiet`: the account has brought a change of another device.
    if (meeting.quiet || (isOld && !deps.isAskedFor(id))) return;
    const note = (title: string, body: string) => meetingNote(title, body, id);
    if (summary) {
      // While new minutes are held back there are only the old ones, which are no news.
      if (pending || !announcer.shouldNotify(meeting)) return;
      const { title, body, inPill } = readyNotice(meeting, lang(), say(unreadNote(meeting)));
      meetingNote(title, body, id, inPill);
      return;
    }
    const title = meeting.title;
    const minutes = Math.max(1, Math.round(elapsed / 60));
    const texts = words();
    // "local": the organisation's minutes were refused. With any other value the person still has to decide.
    if (pending === "local") note(texts.holdTitle, texts.holdBody(title, minutes));
    else if (pending) note(texts.decideTitle, texts.decideBody(title, minutes));
    else if (error) {
      // Minutes that could not be written are no sign of a short meeting.
      const wordCount = meeting.words;
      const body = texts.shortBody(title, minutes, say(error));
      note(wordCount < ENOUGH_WORDS ? texts.shortTitle(wordCount) : texts.savedTitle, body);
    } else note(texts.savedTitle, texts.savedBody(title, minutes));
  };
}
