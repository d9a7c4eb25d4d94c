import type { Timer } from "../base/clock.ts";
import type { MeetingRecord } from "../record/index.ts";

/** With the recorded second of the meeting that was being recorded then. */
export type Moment = { at: number; meeting?: { id: string; second: number } };

/** What the observer itself knows of an application; null stands for unknown. */
export type Observed = {
  id: string;
  procs: Map<number, { input: boolean; output: boolean }>;
  mic: boolean | null;
  spk: boolean | null;
  micOff: Moment | null;
  spkOffAt: number | null;
  /** It let go of the last of both, and took one of them again. */
  letGo: Moment | null;
  back: Moment | null;
  /** It took the microphone, or the first of both: a call or something else began. */
  began: Moment | null;
  quickTimer?: Timer | undefined;
  voiceHeld: boolean;
  windows: { code: "call" | "not" | "none" | "unreadable"; wins: number; calls: number } | null;
  /** A call's window was there: only then can it be gone. */
  hadCall: boolean;
  winGoneAt: number | null;
  winSure: boolean;
};

export const unknown = (id: string): Observed => ({
  id,
  procs: new Map(),
  mic: null,
  spk: null,
  micOff: null,
  spkOffAt: null,
  letGo: null,
  back: null,
  began: null,
  quickTimer: undefined,
  voiceHeld: false,
  windows: null,
  hadCall: false,
  winGoneAt: null,
  winSure: false,
});

export const isWindowGone = ({ hadCall, windows }: Observed): boolean =>
  hadCall && (windows?.code === "not" || windows?.code === "none");

/** The recorded second of a moment, if this meeting was being recorded then. */
export const secondIn = ({ id }: MeetingRecord, moment: Moment | null | undefined): number | null =>
  moment?.meeting?.id === id ? moment.meeting.second : null;
