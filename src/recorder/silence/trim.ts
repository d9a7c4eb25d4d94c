import type { MeetingRecord } from "../../record/index.ts";
import { changeInterrupted, type StoredMeetings } from "../interrupted-meetings.ts";

/** A meeting that silence ended is as long as its last words; neither the silence nor the question counts. */
export function clampTrim(meeting: Pick<MeetingRecord, "silenceEnd" | "status" | "elapsed">): boolean {
  const endSec = meeting.silenceEnd?.endSec ?? Number.NaN;
  if (meeting.status === "recording" || !(endSec >= 0) || !(meeting.elapsed > endSec)) return false;
  meeting.elapsed = endSec;
  return true;
}

/** At launch: a meeting interrupted while the question was up ends as if the countdown had run out. */
export const trimInterrupted = (store: StoredMeetings): string[] =>
  changeInterrupted(store, (meeting) => {
    const asked = meeting.silence;
    if (asked?.asking !== true || meeting.silenceEnd) return false;
    meeting.silenceEnd = {
      auto: true,
      endSec: wholeSecond(asked.endSec),
      ...(asked.lastSpeechAt ? { at: asked.lastSpeechAt } : {}),
      ...(typeof asked.hint === "string" ? { hint: asked.hint } : {}),
      lang: asked.lang === "ar" ? "ar" : "en",
      relaunch: true,
    };
    delete meeting.silence;
    clampTrim(meeting);
    return true;
  });

/** Rounded up, so that the last word is never cut. */
export const wholeSecond = (seconds: number): number => Math.max(0, Math.ceil(Number(seconds) || 0));
