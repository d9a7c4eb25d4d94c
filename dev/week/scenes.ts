import type { Aside } from "./services.ts";

/** Something that could be heard, as it really was, in the clock's milliseconds. */
export type Scene = {
  name: string;
  /** Work is to be recorded; all else belongs in no minutes of a call. */
  kind: "work" | Aside["kind"];
  app: string;
  title: string;
  from: number;
  to: number;
  /** Until then nobody can know of it: only listened to and in no calendar, or detection rests. */
  hiddenUntil: number;
  /** From here on it is the person's wish that it isn't recorded. */
  refusedAt?: number;
  /** By a No, which says more than End. */
  isDeclined?: true;
  /** Why nobody could do better here. */
  excuse?: string;
};

/** When nobody could tell whether a call went on, and why; or, without a companion, anything at all. */
export type Unclear = { from: number; to: number; why: string; isBlind?: true };
