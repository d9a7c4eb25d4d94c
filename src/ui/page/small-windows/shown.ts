/**
 * What the notice pill shows: nothing, a short notice ("error", whatever it says), or the writing indicator
 * ("session"). "hiding" is only sent to the page, which then plays its exit.
 */
export type OverlayView = {
  state: "idle" | "error" | "session" | "hiding";
  kind?: "work" | "done" | "fail";
  label?: string;
  sub?: string;
  error: string;
};

/** Why the page of a meeting was opened: what was asked for, and what else would fit. */
export type PageContext = {
  query?: string;
  recent?: boolean;
  alts?: { id: string; title: string }[];
  focus?: string;
};

/** A detected call that is about to be recorded, with the words of the chosen language. */
export type CountdownInfo = {
  seconds: number;
  app?: string;
  /** The application, as the rules know it. */
  family?: string;
  /** The application's short label. */
  short?: string;
  listenOnly?: boolean;
  /** Nobody has acknowledged the recording notice yet: the page asks for that first. */
  firstRun?: boolean;
  /** The shortcut that cancels, when the system gave it. */
  cancelKey?: string | null;
  lang?: string;
  copy?: Record<string, string>;
};
