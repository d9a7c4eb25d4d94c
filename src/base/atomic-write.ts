import { mkdirSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { errorCodeOf } from "./error-message.ts";

type AtomicWriteOptions = {
  /** File mode of the new file; 0o600 keeps a file to its owner. */
  mode?: number;
  /** The temporary file's name; its folder must be the target's, so that the rename stays on one volume. */
  temporary?: string;
  /** Waits until the bytes are on the disk, so that a power cut can't take them: for what nobody could make again. */
  flush?: boolean;
};

/** Replaces a file whole: a crash or a full disk leaves the old file or the new one, never half of one. */
export function atomicWrite(
  file: string,
  data: string | Uint8Array,
  { mode, flush = false, temporary = `${file}.${process.pid}.tmp` }: AtomicWriteOptions = {},
): void {
  // In a shared folder somebody may have put a link in the temporary file's place, which "w" would follow.
  const write = () =>
    writeFileSync(temporary, data, {
      // This is the default, but Node.js writes more slowly where it isn't named.
      encoding: "utf8",
      flush,
      flag: "wx",
      ...(mode !== undefined && { mode }),
    });
  try {
    try {
      write();
    } catch (error) {
      // The folder is made only now: to look for it before each write would take as long as the write.
      if (!["ENOENT", "EEXIST"].includes(errorCodeOf(error))) throw error;
      mkdirSync(dirname(file), { recursive: true });
      rmSync(temporary, { force: true });
      write();
    }
    replace(temporary, file);
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
}

const HELD = ["EPERM", "EACCES", "EBUSY"];
const TRIES = 5;

/** Windows refuses to replace a file that a virus scanner or the search index is reading, which takes a moment. */
function replace(temporary: string, file: string): void {
  for (let tries = 1; ; tries++) {
    try {
      renameSync(temporary, file);
      return;
    } catch (error) {
      if (tries === TRIES || !HELD.includes(errorCodeOf(error))) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 10 * tries);
    }
  }
}
