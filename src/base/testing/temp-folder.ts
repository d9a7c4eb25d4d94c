import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** A folder of its own for one test; `t` is the test's context, which removes it at the end. */
export function tempFolder(t: { after(run: () => void): void }): string {
  const folder = mkdtempSync(join(tmpdir(), "quorvel-test-"));
  t.after(() => rmSync(folder, { recursive: true, force: true }));
  return folder;
}
