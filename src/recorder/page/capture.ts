import type { Segmenter } from "../../speech/segmenter.ts";

/** What the page captures now. Its parts share it: a pause takes hold of whichever microphone is open by then. */
export type Capture = {
  ctx?: AudioContext;
  /** Swapped for a new stream when the microphone was lost. */
  mic?: MediaStream;
  /** Absent while the system's sound isn't heard. */
  sys?: MediaStream;
  /** The mixer: every mixed block comes through its port. */
  node?: AudioWorkletNode;
  seg?: Segmenter;
  /** Nobody else holds these: the browser would clear them away while their context is suspended. */
  graph?: AudioNode[];
  /** When recording began, in seconds on the context's clock. That one stands still in a pause and during sleep. */
  started: number;
  /** The index of the next piece. */
  idx: number;
  /** From the end of a good `begin` until `finish`. */
  live: boolean;
  paused: boolean;
};
