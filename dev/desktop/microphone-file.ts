import { execFile } from "node:child_process";
import { renameSync } from "node:fs";
import { promisify } from "node:util";

/**
 * Puts a recording in the microphone's place, from its first second whenever a page opens the microphone next. The
 * browser repeats a file's last moment for ever; ending in silence, the room falls silent.
 */
export async function hearFile(recording: string, microphoneFile: string): Promise<void> {
  const next = `${microphoneFile}.next.wav`;
  const sound = ["-af", "apad=pad_dur=0.1", "-ac", "1", "-ar", "48000", "-c:a", "pcm_s16le"];
  await promisify(execFile)("ffmpeg", ["-y", "-loglevel", "error", "-i", recording, ...sound, next]);
  renameSync(next, microphoneFile);
}
