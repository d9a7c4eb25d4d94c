import { attempt } from "../base/attempt.ts";
import type { LogEvent } from "../base/log.ts";
import { changeInterrupted, type StoredMeetings } from "./interrupted-meetings.ts";

/** At launch: a meeting whose microphone was still lost says from now on, in the capsule and on its page, where it stopped. */
export const markRelaunch = (store: StoredMeetings, log: LogEvent): string[] =>
  changeInterrupted(store, (meeting) => {
    if (!meeting.audioStopped) return false;
    const { at } = meeting.audioStopped;
    meeting.stoppedAfterRelaunch = { at };
    delete meeting.audioStopped;
    attempt(() => log("meeting.audio_stopped_relaunch", { id: meeting.id, at }));
    return true;
  });
