import { appendFileSync, rmSync, writeFileSync } from "node:fs";
import { filesOf, toM4a } from "../../recorder/index.ts";
import { aacFrames } from "../../recorder/testing/aac-frames.ts";

/** Lays the whole recording of a finished meeting into its folder, with so many bytes of sound. Answers its file. */
export function aRecording(folder: string, bytes: number): string {
  const { aac, m4a } = filesOf(folder);
  writeFileSync(aac, Buffer.concat(aacFrames(2)));
  toM4a(aac, m4a);
  rmSync(aac);
  appendFileSync(m4a, Buffer.alloc(bytes, "voices"));
  return m4a;
}
