import { appendFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { filesOf, toM4a } from "../../recorder/index.ts";
import { aacFrames } from "../../recorder/testing/aac-frames.ts";

/** Lays the whole recording of a finished meeting into its folder, with so many bytes of sound. Answers its file. */
export function aRecording(folder: string, bytes: number): string {
  const { aac, m4a } = filesOf(folder);
  writeFileSync(aac, Buffer.concat(aacFrames(2)));
  // A running application may look for recordings in any moment: it must find a whole one.
  const draft = `${m4a}.draft`;
  toM4a(aac, draft);
  rmSync(aac);
  appendFileSync(draft, Buffer.alloc(bytes, "voices"));
  renameSync(draft, m4a);
  return m4a;
}
