import { createHash } from "node:crypto";
import nodeFs from "node:fs";
import { BLOCK, type FileSystem, HEADER, type ScanResult, scan } from "./adts-stream.ts";
import { ftyp, mdatHead, moov } from "./m4a-boxes.ts";

export type M4aResult =
  | { ok: true; bytes: number; seconds: number; frames: number; rate: number; sha256: string }
  | { ok: false; code: "empty" | "too_long" | "write" };

type Options = { fs?: FileSystem };

/** The file's 32-bit places reach this far. */
const MAX_BYTES = 0xffffffff;

/**
 * Makes the file of a meeting's whole recording: wraps the frames of its ADTS stream into an M4A file without encoding them
 * again. Never leaves half a file.
 */
export function toM4a(stream: string, target: string, { fs = nodeFs }: Options = {}): M4aResult {
  const part = `${target}.part`;
  try {
    const sizes: number[] = [];
    const held = scan(stream, { fs, onFrame: (_, size) => sizes.push(size - HEADER) });
    if (held.frames === 0) return { ok: false, code: "empty" };
    const payloadBytes = held.bytes - held.frames * HEADER;
    const dataAt = ftyp().length + moov(sizes, held.rate, 0).length + mdatHead(0).length;
    if (dataAt + payloadBytes > MAX_BYTES) return { ok: false, code: "too_long" };
    const head = Buffer.concat([ftyp(), moov(sizes, held.rate, dataAt), mdatHead(payloadBytes)]);
    const sha256 = writeWhole(fs, { stream, part, head, held });
    fs.renameSync(part, target);
    const { frames, rate, seconds } = held;
    return { ok: true, bytes: head.length + payloadBytes, seconds, frames, rate, sha256 };
  } catch {
    discard(fs, part);
    return { ok: false, code: "write" };
  }
}

type Writing = { stream: string; part: string; head: Buffer; held: ScanResult };

/** Writes the head and every payload, and answers the digest of it all. */
function writeWhole(fs: FileSystem, { stream, part, head, held }: Writing): string {
  const digest = createHash("sha256");
  const handle = fs.openSync(part, "w", 0o600);
  const write = (bytes: Buffer) => {
    for (let done = 0; done < bytes.length; ) done += fs.writeSync(handle, bytes, done);
    digest.update(bytes);
  };
  try {
    write(head);
    const run = Buffer.allocUnsafe(BLOCK);
    let filled = 0;
    const copied = scan(stream, {
      fs,
      upTo: held.frames,
      onFrame: (_, size, frame) => {
        if (filled + size > run.length) {
          write(run.subarray(0, filled));
          filled = 0;
        }
        filled += frame.copy(run, filled, HEADER);
      },
    });
    write(run.subarray(0, filled));
    if (copied.bytes !== held.bytes) throw new Error("The recording changed while it was copied.");
  } finally {
    fs.closeSync(handle);
  }
  return digest.digest("hex");
}

function discard(fs: FileSystem, part: string): void {
  try {
    fs.rmSync(part, { force: true });
  } catch {
    // The next attempt writes over it.
  }
}

/** The rate and length of an M4A file, read from its head; nothing for any other file. */
export function m4aInfo(
  file: string,
  { fs = nodeFs }: Options = {},
): { rate: number; seconds: number } | undefined {
  try {
    const head = Buffer.alloc(4096);
    const handle = fs.openSync(file, "r");
    let read = 0;
    try {
      read = fs.readSync(handle, head, 0, head.length, 0);
    } finally {
      fs.closeSync(handle);
    }
    const at = head.subarray(0, read).indexOf("mdhd");
    if (at < 0 || at + 24 > read) return undefined;
    const rate = head.readUInt32BE(at + 16);
    return rate > 0 ? { rate, seconds: head.readUInt32BE(at + 20) / rate } : undefined;
  } catch {
    return undefined;
  }
}

/** Throws when the file can't be read. */
export function sha256Of(file: string, { fs = nodeFs }: Options = {}): string {
  const digest = createHash("sha256");
  const block = Buffer.allocUnsafe(BLOCK);
  const handle = fs.openSync(file, "r");
  try {
    for (let read = 1; read > 0; ) {
      read = fs.readSync(handle, block, 0, block.length, null);
      digest.update(block.subarray(0, read));
    }
  } finally {
    fs.closeSync(handle);
  }
  return digest.digest("hex");
}
