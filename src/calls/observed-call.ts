import type { Timer } from "../base/clock.ts";

/** What the observer itself knows of an application; null stands for unknown. */
export type Observed = {
  id: string;
  procs: Map<number, { input: boolean; output: boolean }>;
  mic: boolean | null;
  spk: boolean | null;
  micOffAt: number | null;
  /** The recorded second of that release. */
  micOffS: number | null;
  spkOffAt: number | null;
  /** The recorded second at which it last held neither, and when it took one of them again. */
  letGoS: number | null;
  backAt: number | null;
  /** When it took the microphone, and at which recorded second. */
  micOnAt: number | null;
  micOnS: number | null;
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
  micOffAt: null,
  micOffS: null,
  spkOffAt: null,
  letGoS: null,
  backAt: null,
  micOnAt: null,
  micOnS: null,
  quickTimer: undefined,
  voiceHeld: false,
  windows: null,
  hadCall: false,
  winGoneAt: null,
  winSure: false,
});

export const isWindowGone = ({ hadCall, windows }: Observed): boolean =>
  hadCall && (windows?.code === "not" || windows?.code === "none");
