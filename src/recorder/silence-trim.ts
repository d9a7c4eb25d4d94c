import { attempt } from "../base/attempt.ts";
import type { MeetingRecord } from "../record/index.ts";

/** A meeting that silence ended is as long as its last words; neither the silence nor the question counts. */
export function clampTrim(meeting: Pick<MeetingRecord, "silenceEnd" | "status" | "elapsed">): boolean {
  const endSec = meeting.silenceEnd?.endSec ?? Number.NaN;
  if (meeting.status === "recording" || !(endSec >= 0) || !(meeting.elapsed > endSec)) return false;
  meeting.elapsed = endSec;
  return true;
}

type Store = {
  list(): { id: string; status: string }[];
  load(id: string): MeetingRecord;
  save(meeting: MeetingRecord, emit?: boolean): boolean;
};

/**
 * At launch: a meeting that was interrupted while the question was up ends as if the countdown had run out.
 * Answers the ids. One that can't be read or saved is tried again at the next launch.
 */
export function trimInterrupted(store: Store): string[] {
  const interrupted = (attempt(() => store.list()) ?? []).filter(({ status }) => status === "interrupted");
  return interrupted.flatMap(({ id }) => (attempt(() => trimOne(store, id)) ? [id] : []));
}

function trimOne(store: Store, id: string): boolean {
  const meeting = store.load(id);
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
  return store.save(meeting, false);
}

/** Rounded up, so that the last word is never cut. */
export const wholeSecond = (seconds: number): number => Math.max(0, Math.ceil(Number(seconds) || 0));
