import { createHash, randomBytes } from "node:crypto";
import { mkdir, open, readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import type { Clock } from "../base/clock.ts";
import type { Fetch } from "../client/index.ts";
import { PACKAGE_MAX, type PackageEntry, type PlatformKey } from "./manifest.ts";
import { Refused, transfer } from "./transfer.ts";

/** Everything that an update leaves in its folder begins so. */
const PREFIX = "Quorvel-update-";
const DOWNLOAD_MS = 20 * 60_000;

/** Removes what earlier updates left, and answers the place for this one's package. */
export async function makeRoom(dir: string, platformKey: PlatformKey): Promise<string> {
  await mkdir(dir, { recursive: true, mode: 0o700 });
  await clear(dir);
  const ending = platformKey === "mac-arm64" ? "dmg" : "exe";
  return join(dir, `${PREFIX}${randomBytes(6).toString("hex")}.${ending}`);
}

export async function clear(dir: string): Promise<void> {
  const names = await readdir(dir).catch(() => []);
  for (const name of names)
    if (name.startsWith(PREFIX)) await rm(join(dir, name), { recursive: true, force: true }).catch(() => {});
}

type Download = {
  fetch: Fetch;
  clock: Clock;
  entry: PackageEntry;
  file: string;
  /** Hears the bytes that have arrived. */
  onArrived(total: number): void;
};

/** Downloads a package, and fails unless its size and digest are those of the manifest. */
export async function download({ fetch, clock, entry, file, onArrived }: Download): Promise<void> {
  const hash = createHash("sha256");
  const written = await open(file, "wx", 0o600);
  let have = 0;
  try {
    await transfer({
      fetch,
      clock,
      address: entry.url,
      limitMs: DOWNLOAD_MS,
      cap: entry.size ?? PACKAGE_MAX,
      async take(chunk, total) {
        const writing = written.appendFile(chunk);
        hash.update(chunk);
        await writing;
        have = total;
        onArrived(total);
      },
    });
  } finally {
    await written.close();
  }
  if (entry.size !== null && have !== entry.size) throw new Refused("bad_size");
  if (hash.digest("hex") !== entry.sha256) throw new Refused("bad_sha256");
}
