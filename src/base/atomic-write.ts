import { mkdirSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";

export type AtomicWriteOptions = {
  /** File mode of the new file; 0o600 keeps a file to its owner. */
  mode?: number;
  /** The temporary file's name; its folder must be the target's, so that the rename stays on one volume. */
  temporary?: string;
};

/** Replaces a file whole: a crash or a full disk leaves the old file or the new one, never half of one. */
export function atomicWrite(file: string, data: string | Uint8Array, options: AtomicWriteOptions = {}): void {
  const temporary = options.temporary ?? `${file}.${process.pid}.tmp`;
  mkdirSync(dirname(file), { recursive: true });
  try {
    writeFileSync(temporary, data, options.mode === undefined ? {} : { mode: options.mode });
    renameSync(temporary, file);
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
}
