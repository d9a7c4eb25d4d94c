import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** A folder of its own for one test; `t` is the test's context, which removes it at the end. */
export function tempFolder(t: { after(run: () => unknown): void }): string {
  const folder = mkdtempSync(join(tmpdir(), "quorvel-test-"));
  t.after(() => removeFolder(folder));
  return folder;
}

/** Removes a folder to which a process that was just ended may still write for a moment. */
export async function removeFolder(folder: string): Promise<void> {
  for (let tries = 1; ; tries++) {
    try {
      rmSync(folder, { recursive: true, force: true });
      return;
    } catch (error) {
      if (tries === 100) throw error;
      await new Promise((done) => setTimeout(done, 50));
    }
  }
}
