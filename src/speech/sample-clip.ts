import { readFileSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "../base/attempt.ts";
import { SAMPLE_RATE } from "../base/wav.ts";

const SAMPLE = ".cache/openwhispr/parakeet-models/cohere-transcribe-03-2026/test_wavs/en.wav";
/** Three seconds of sound. */
export const CLIP_BYTES = 3 * 2 * SAMPLE_RATE;

/**
 * Speech that keeps the speech engine warm until a meeting has some of its own: the beginning of the recording that comes
 * with OpenWhispr's model, if it has the engine's own form. A release goes without.
 */
export function sampleClip(home: string): Uint8Array | undefined {
  const wav = attempt(() => readFileSync(join(home, SAMPLE)));
  if (!wav || wav.length < 44 || wav.toString("latin1", 0, 4) !== "RIFF") return undefined;
  if (wav.readUInt16LE(22) !== 1 || wav.readUInt32LE(24) !== SAMPLE_RATE || wav.readUInt16LE(34) !== 16)
    return undefined;
  const data = wav.indexOf("data", 12, "latin1");
  return data < 0 ? undefined : Uint8Array.from(wav.subarray(data + 8, data + 8 + CLIP_BYTES));
}
