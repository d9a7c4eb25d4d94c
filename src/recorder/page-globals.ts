/**
 * The recorder page's globals that the main process's scripts use. They are properties of the page's `window`,
 * so that a script can read and reassign them; each safeguard keeps its own state there under a name of its own.
 */
export type RecorderGlobals = {
  ctx?: AudioContext;
  /** Swapped for a new stream when the microphone was lost. */
  mic?: MediaStream;
  /** Absent when the system's sound isn't captured. */
  sys?: MediaStream;
  /** The mixer: every mixed block comes through its port. */
  node?: AudioWorkletNode;
  seg?: Cutter;
  /** When recording began, on the page's own clock; a pause moves it on. */
  started: number;
  /** The index of the next piece. */
  idx: number;
  /** From the end of a good `begin` until `finish`. */
  live?: boolean;
  begin(): Promise<boolean>;
  finish(): void;
  setSource(label: string): void;
};

/** The utterance cutter as the scripts see it. */
export type Cutter = {
  push(samples: Float32Array): void;
  handOver(): void;
  flush(): void;
  level: number | undefined;
  /** Recorded seconds so far. */
  clock: number;
  t0: number;
  sr: number;
};

/**
 * Runs a script in the current recorder page as if a person had pressed something. It answers null when there is
 * no page, when the script fails, and when no answer comes within the limit.
 */
export type RunInPage = (script: string, limitMs?: number) => Promise<unknown>;
