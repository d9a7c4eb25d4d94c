import { createHash } from "node:crypto";
import { createReadStream, existsSync, statSync } from "node:fs";
import { chmod, type FileHandle, mkdir, open, rename, rm } from "node:fs/promises";
import { attempt } from "../base/attempt.ts";
import { type Clock, systemClock } from "../base/clock.ts";
import type { LogEvent } from "../base/log.ts";
import { readBody } from "../base/read-body.ts";
import type { Desktop } from "../desktop/index.ts";
import {
  type AssetManifest,
  configured,
  engineFile,
  entryOf,
  type Kind,
  type ManifestEntry,
  maxBytes,
  urlsOf,
} from "./speech-package.ts";

/** A connection that brings nothing for so long is given up; the next attempt goes on where it stopped. */
const IDLE_MS = 60_000;

type AssetResult =
  | { ok: true; state: "present" | "downloaded"; file: string }
  | { ok: false; state: Refusal; kind: Kind }
  | { ok: false; state: "interrupted"; kind: Kind; resumable: true };
type Refusal =
  "unsupported" | "not configured" | "network" | `http ${number}` | "too large" | "hash mismatch";

type Progress = { kind: Kind; bytes: number; total: number | null };
type EnsureOptions = { onProgress?: (progress: Progress) => void };

type AssetsDeps = {
  engineDir: string;
  manifest: AssetManifest;
  system: string;
  arch: string;
  fetch: Desktop["fetch"];
  log?: LogEvent;
  clock?: Clock;
};

/**
 * Downloads the speech package's files, the large model among them. What has arrived lies in a `.part` file, which outlives
 * the run; the final name appears only once the digest is right, whichever source the bytes came from.
 */
export function createAssets(deps: AssetsDeps) {
  const { engineDir, fetch, clock = systemClock, log = () => {} } = deps;
  if (!engineDir) throw new Error("engineDir is required");

  const pathOf = (kind: Kind) => engineFile(kind, engineDir, deps);

  async function ensure(kind: Kind, { onProgress }: EnsureOptions = {}): Promise<AssetResult> {
    const entry = entryOf(kind, deps);
    const file = pathOf(kind);
    if (!entry || !file) return { ok: false, state: "unsupported", kind };
    if (!configured(entry)) return { ok: false, state: "not configured", kind };
    await mkdir(engineDir, { recursive: true });
    if (existsSync(file)) {
      if (await hasDigest(file, entry)) return { ok: true, state: "present", file };
      await rm(file);
    }
    const download = { kind, entry, file, part: `${file}.part`, onProgress };
    // Whole, but the application was closed while it was checked: asking for more would throw it away.
    if (sizeOf(download.part) === entry.size) {
      const result = await accept(download);
      if (result.ok) return result;
    }
    const urls = urlsOf(entry);
    for (const [from, url] of urls.entries()) {
      const result = await fetchFrom(url, download);
      const isLast = from === urls.length - 1;
      if (result.ok || result.state === "interrupted" || isLast) return result;
      log("assets.fallback", { kind, from, why: result.state });
    }
    return { ok: false, state: "not configured", kind };
  }

  async function fetchFrom(url: string, download: Download): Promise<AssetResult> {
    const { kind, entry, part } = download;
    const idle = idleLimit(clock);
    // Packed on the way, the bytes held would no longer be the offset to go on from.
    const headers = { "Accept-Encoding": "identity" };
    const ask = (from: number) =>
      fetch(url, {
        signal: idle.signal,
        headers: from > 0 ? { ...headers, Range: `bytes=${from}-` } : headers,
      });
    try {
      let have = sizeOf(part);
      let response: Response;
      try {
        response = await ask(have);
        if (response.status === 416) {
          await response.body?.cancel();
          await rm(part, { force: true });
          have = 0;
          response = await ask(0);
        }
      } catch {
        return { ok: false, state: "network", kind };
      }
      if (!response.ok) {
        await response.body?.cancel().catch(() => {});
        return { ok: false, state: `http ${response.status}`, kind };
      }
      if (response.status !== 206) have = 0;
      const arrived = await receive(response, have, download, idle.moved);
      if (arrived === "too large") {
        await rm(part, { force: true });
        log("assets.too_large", { kind, cap: maxBytes(entry) });
        return { ok: false, state: "too large", kind };
      }
      if (arrived === "interrupted") return { ok: false, state: "interrupted", kind, resumable: true };
    } finally {
      idle.stop();
    }
    return accept(download);
  }

  /** Takes the whole partial file for the final one, or deletes it. */
  async function accept({ kind, entry, file, part }: Download): Promise<AssetResult> {
    if (!(await hasDigest(part, entry))) {
      await rm(part, { force: true });
      log("assets.hash_mismatch", { kind });
      return { ok: false, state: "hash mismatch", kind };
    }
    // The final name must not appear before its bytes are safe from a power cut.
    await flush(part);
    await rename(part, file);
    if (entry.executable && process.platform !== "win32") await chmod(file, 0o755).catch(() => {});
    return { ok: true, state: "downloaded", file };
  }

  return {
    pathOf,
    ensure,
    /** What lies on the disk; reads a whole file to be sure of it. */
    async status(kind: Kind) {
      const entry = entryOf(kind, deps);
      const file = pathOf(kind);
      const state =
        !entry || !file
          ? "unsupported"
          : !configured(entry)
            ? "not configured"
            : existsSync(file) && (await hasDigest(file, entry))
              ? "present"
              : existsSync(`${file}.part`)
                ? "partial"
                : "missing";
      return { kind, state, file } as const;
    },
  };
}

type Download = {
  kind: Kind;
  entry: ManifestEntry;
  file: string;
  part: string;
  onProgress: EnsureOptions["onProgress"];
};

/** Writes a response to the partial file, after the bytes already held. */
async function receive(
  response: Response,
  held: number,
  { kind, entry, part, onProgress }: Download,
  moved: () => void,
): Promise<"whole" | "too large" | "interrupted"> {
  const cap = maxBytes(entry);
  let have = held;
  let file: FileHandle | undefined;
  try {
    const opened = await open(part, held > 0 ? "a" : "w");
    file = opened;
    const isWithin = await readBody(response.body!, cap - held, async (chunk, total) => {
      moved();
      await opened.appendFile(chunk);
      have = held + total;
      attempt(() => onProgress?.({ kind, bytes: have, total: entry.size }));
    });
    if (!isWithin) return "too large";
    // A proxy may end a long transfer politely. A file that was announced as a shorter one is another file.
    const isShort = have < (entry.size ?? 0) && !(announcedSize(response) < (entry.size ?? 0));
    return isShort ? "interrupted" : "whole";
  } catch {
    return "interrupted";
  } finally {
    await file?.close().catch(() => {});
  }
}

/** How long the whole file is, by the answer's own word; not a number where it doesn't say. */
function announcedSize({ status, headers }: Response): number {
  // Of a part, the length says nothing: a host may give a long file piece by piece.
  const said = status === 206 ? headers.get("content-range")?.split("/")[1] : headers.get("content-length");
  return Number(said ?? Number.NaN);
}

/** Aborts a request that has brought nothing for a while. */
function idleLimit(clock: Clock) {
  const abort = new AbortController();
  const begin = () => clock.setTimeout(() => abort.abort(), IDLE_MS);
  let timer = begin();
  return {
    signal: abort.signal,
    moved() {
      clock.clearTimeout(timer);
      timer = begin();
    },
    stop: () => clock.clearTimeout(timer),
  };
}

async function flush(file: string): Promise<void> {
  const handle = await open(file, "r+");
  try {
    await handle.sync();
  } finally {
    await handle.close();
  }
}

async function hasDigest(file: string, { sha256 }: ManifestEntry): Promise<boolean> {
  const hash = createHash("sha256");
  for await (const chunk of createReadStream(file, { highWaterMark: 1024 * 1024 })) hash.update(chunk);
  return hash.digest("hex") === sha256.toLowerCase();
}

export function sizeOf(file: string): number {
  return statSync(file, { throwIfNoEntry: false })?.size ?? 0;
}
