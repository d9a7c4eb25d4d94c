import { spawnSync } from "node:child_process";

/** Real AAC-LC mono frames, each with its ADTS header, of a tone that gets no quieter. */
export function aacFrames(seconds: number, rate = 48_000): Buffer[] {
  const tone = `sine=frequency=440:sample_rate=${rate}:duration=${seconds}`;
  const format = ["-ac", "1", "-c:a", "aac", "-b:a", "48000", "-f", "adts", "-"];
  const { stdout, stderr, status } = spawnSync(
    "ffmpeg",
    ["-v", "error", "-f", "lavfi", "-i", tone, ...format],
    {
      maxBuffer: 1 << 28,
    },
  );
  if (status !== 0) throw new Error(`ffmpeg: ${stderr}`);
  const frames: Buffer[] = [];
  for (let at = 0; at < stdout.length; at += frames.at(-1)!.length) {
    const size = (stdout.readUIntBE(at + 3, 3) >> 5) & 0x1fff;
    frames.push(stdout.subarray(at, at + size));
  }
  return frames;
}

/** How many samples ffmpeg decodes from a file; a file that it can't read, or complains about, throws. */
export function decodedSamples(file: string): number {
  const args = ["-v", "warning", "-xerror", "-i", file, "-f", "s16le", "-"];
  const { stdout, stderr, status } = spawnSync("ffmpeg", args, { maxBuffer: 1 << 28 });
  if (status !== 0 || stderr.length > 0) throw new Error(`ffmpeg: ${stderr}`);
  return stdout.length / 2;
}
