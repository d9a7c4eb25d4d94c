import { spawnSync } from "node:child_process";
import { mkdirSync, rmSync, statfsSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/**
 * A folder on a disk of its own that can be filled. Only root on Linux may make one; elsewhere the folder is an
 * ordinary one, and `fill` answers false.
 */
export function smallDisk(folder: string) {
  mkdirSync(folder, { recursive: true });
  const size = "size=700m,mode=700";
  const isOwn =
    process.platform === "linux" &&
    process.getuid?.() === 0 &&
    spawnSync("mount", ["-t", "tmpfs", "-o", size, "tmpfs", folder]).status === 0;
  const filler = join(folder, "filler");
  return {
    fill(): boolean {
      if (!isOwn) return false;
      const { bavail, bsize } = statfsSync(folder);
      try {
        writeFileSync(filler, Buffer.alloc(bavail * bsize));
      } catch {
        // What fits is written: the disk is full now.
      }
      return true;
    },
    free: () => rmSync(filler, { force: true }),
    remove(): void {
      if (isOwn) spawnSync("umount", ["-l", folder]);
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
