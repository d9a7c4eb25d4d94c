import { spawnSync } from "node:child_process";
import { cpSync, mkdirSync, mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { removeFolder } from "../../src/base/testing/temp-folder.ts";
import { playShell } from "../../src/desktop/packaged/testing/played-shell.ts";
import { buildPages } from "../build/pages.ts";
import { buildRelease } from "../build/release.ts";
import { openInShell } from "../start/real-shell.ts";

const SYSTEMS = { darwin: "macOS", win32: "Windows" };
const PLAYED = fileURLToPath(new URL("played-program.ts", import.meta.url));

/** Starts the release, and what `npm start -- --shell` builds, in a played shell of each system. */
export async function startInPlayedShells(root: string, folder: string): Promise<void> {
  const release = join(folder, "app.asar");
  await buildRelease(root, release);
  const pages = join(folder, "pages");
  await buildPages(root, pages);
  // Found before the real package, which has no program here.
  const shell = join(folder, "node_modules/electron");
  mkdirSync(shell, { recursive: true });
  writeFileSync(join(shell, "package.json"), JSON.stringify({ type: "module", exports: "./index.js" }));
  writeFileSync(
    join(shell, "index.js"),
    `export const { ${Object.keys(playShell().shell)} } = globalThis.playedShell;\n`,
  );

  // Another program of this computer has put its own beside the archive.
  mkdirSync(join(folder, "brain"));
  writeFileSync(join(folder, "brain/lib.js"), "process.exit(9);\n");

  for (const [system, name] of Object.entries(SYSTEMS)) {
    const home = mkdtempSync(join(tmpdir(), "rehearsal-"));
    const program = join(home, "shell");
    const words = [process.execPath, "--import", import.meta.resolve("tsx"), PLAYED, system];
    const environment = `HOME='${home}' USERPROFILE='${home}' LOCALAPPDATA='${home}' TMPDIR='${home}'`;
    writeFileSync(
      program,
      `#!/bin/sh\ncd '${home}' && ${environment} exec ${words.map((word) => `'${word}'`).join(" ")} "$@"\n`,
      { mode: 0o755 },
    );
    const installed = join(home, "Programs");
    cpSync(folder, installed, { recursive: true });
    try {
      const { status } = spawnSync(program, [join(installed, "app.asar/src/main.js")], { stdio: "inherit" });
      if (status !== 0) throw new Error(`The release did not start in the shell of ${name}.`);
      if ((await openInShell(root, pages, program)) !== 0)
        throw new Error(`What npm start -- --shell builds did not start in the shell of ${name}.`);
    } finally {
      await removeFolder(home);
    }
    console.log(`Started in a played shell of ${name}: tray and small windows came up as they should.`);
  }
}
