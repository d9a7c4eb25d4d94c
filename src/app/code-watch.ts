import { createHash } from "node:crypto";
import { type Dirent, readdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "../base/attempt.ts";
import type { Clock } from "../base/clock.ts";

/** Names a state of the code: the same files with the same sizes and times have the same id. */
type Stamp = { id: string; files: number };

const CODE = /\.(?:[cm]?[jt]s|html|css|json)$/;
const DEEPEST = 4;
const LOOK_MS = 30_000;

/** The state of the code below these folders. */
export function stamp(dirs: readonly string[]): Stamp {
  const files = dirs.flatMap((dir) => codeIn(dir)).sort();
  const hash = createHash("sha1");
  for (const file of files) {
    const stat = attempt(() => statSync(file));
    if (stat) hash.update(`${file}:${stat.size}:${Math.floor(stat.mtimeMs)}\n`);
  }
  return { id: hash.digest("hex").slice(0, 10), files: files.length };
}

const archiveStamp = ({ size, changedAtMs }: Archive): Stamp => ({
  id: createHash("sha1").update(`${size}:${changedAtMs}`).digest("hex").slice(0, 10),
  files: 1,
});

function codeIn(dir: string, depth = 0): string[] {
  const entries: Dirent[] = attempt(() => readdirSync(dir, { withFileTypes: true })) ?? [];
  return entries.flatMap((entry) => {
    const { name } = entry;
    if (name.startsWith(".") || name === "node_modules") return [];
    if (entry.isDirectory()) return depth < DEEPEST ? codeIn(join(dir, name), depth + 1) : [];
    return CODE.test(name) ? [join(dir, name)] : [];
  });
}

type Archive = { size: number; changedAtMs: number };

type CodeWatchDeps = {
  dirs: readonly string[];
  /** The archive that a release runs from: the files inside it have no times, so it alone tells. */
  archive?(): Archive | undefined;
  clock: Clock;
  /** Nothing would be cut short by a restart. */
  isIdle(): boolean;
  /** Called once, when other code lies on the disk than the one that runs. */
  onStale(change: { running: string; disk: string }): void;
};

/** Notices that an installation or an edit has replaced the code of the running application, which then restarts. */
export function watch({ dirs, archive = () => undefined, clock, isIdle, onStale }: CodeWatchDeps) {
  const first = archive();
  const start = first ? archiveStamp(first) : stamp(dirs);
  const timer = clock.setInterval(look, LOOK_MS);

  function look(): void {
    if (!isIdle()) return;
    const now = archive();
    // An installation has taken the old archive away, and is still bringing the new one.
    if (first && !now) return;
    const { id } = now ? archiveStamp(now) : stamp(dirs);
    if (id === start.id) return;
    clock.clearInterval(timer);
    onStale({ running: start.id, disk: id });
  }

  return { start, stop: () => clock.clearInterval(timer) };
}
