import type { MeetingRecord } from "../../record/index.ts";
import { changeInterrupted, type StoredMeetings } from "../interrupted-meetings.ts";

/** A meeting that silence ended is as long as its last words; neither the silence nor the question counts. */
export function clampTrim(meeting: Pick<MeetingRecord, "silenceEnd" | "status" | "elapsed">): void {
  if (meeting.silenceEnd && meeting.status !== "recording")
    meeting.elapsed = Math.min(meeting.elapsed, meeting.silenceEnd.endSec);
}

/** At launch: a meeting interrupted while the question was up ends as if the countdown had run out. */
export const trimInterrupted = (store: StoredMeetings): string[] =>
  changeInterrupted(store, (meeting) => {
    const asked = meeting.silence;
    if (!asked || meeting.silenceEnd) return false;
    const { endSec, lastSpeechAt: at, hint, lang } = asked;
    meeting.silenceEnd = { auto: true, endSec: Math.ceil(endSec), at, hint, lang, relaunch: true };
    delete meeting.silence;
    clampTrim(meeting);
    return true;
  });
