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
  sources: { mic?: AudioNode; sys?: AudioNode };
  /** When recording began, in seconds on the context's clock. That one stands still in a pause and during sleep. */
  started: number;
  /** The index of the next piece. */
  idx: number;
  /** From the end of a good `begin` until `finish`. */
  live: boolean;
  paused: boolean;
};

const INPUTS = { mic: 0, sys: 1 };

/** The mixer hears this stream from now on, and no longer the one before. */
export function hear(capture: Capture, side: keyof typeof INPUTS, stream: MediaStream): void {
  for (const track of stream.getAudioTracks()) track.enabled = !capture.paused;
  const source = capture.ctx!.createMediaStreamSource(stream);
  source.connect(capture.node!, 0, INPUTS[side]);
  drop(capture, side);
  capture.sources[side] = source;
  capture[side] = stream;
}

export function drop(capture: Capture, side: keyof typeof INPUTS): void {
  capture.sources[side]?.disconnect();
  release(capture[side]);
  delete capture[side];
}

export function release(stream: MediaStream | undefined): void {
  for (const track of stream?.getTracks() ?? []) track.stop();
}

export const isLive = (stream: MediaStream | undefined): boolean =>
  stream?.getAudioTracks()[0]?.readyState === "live";
