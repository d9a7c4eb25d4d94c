/** The speech package's state as the tray, the window and the meeting notices show it. */
export type EngineStatus = {
  state: "idle" | "checking" | "downloading" | "ready" | "missing" | "no-space" | "retrying" | "broken";
  /** Whole percent, 0 to 100. */
  pct: number;
  /** Bytes held of the files to fetch, and their size. */
  bytes: number;
  total: number;
  /** The English line to show; the word tables hold its Arabic by this very text. */
  text: string;
  /** "missing": the kinds of file that no download can bring. */
  missing?: string[];
  /** "no-space": the bytes that must be free. */
  need?: number;
  /** "retrying": milliseconds to the next attempt. */
  retryIn?: number;
  /** "broken": why the engine does not start. */
  why?: string;
};
