import { spawnSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { build, type Plugin, transform } from "esbuild";

/** Opens the application in the desktop shell that it ships in, and answers its exit code once it has ended. */
export async function openInShell(
  root: string,
  pages: string,
  program = shellProgram(root),
): Promise<number> {
  if (!program) {
    console.error("The shell's program isn't here. Fetch it once (100 MB) with: npx install-electron");
    return 1;
  }
  const main = join(pages, "in-shell.mjs");
  await build({
    entryPoints: [join(root, "dev/start/in-shell.ts")],
    outfile: main,
    bundle: true,
    platform: "node",
    target: "node20",
    format: "esm",
    packages: "external",
    plugins: [ownPlaces],
  });
  return spawnSync(program, [main, pages, process.execPath], { stdio: "inherit" }).status ?? 1;
}

/** The package comes without its program, and notes where that lies once it has been fetched. */
function shellProgram(root: string): string | undefined {
  const folder = join(root, "node_modules/electron");
  const note = join(folder, "path.txt");
  const program = existsSync(note) && join(folder, "dist", readFileSync(note, "utf8"));
  return program && existsSync(program) ? program : undefined;
}

/** In one file, each module still finds what lies beside its source. */
const ownPlaces: Plugin = {
  name: "own-places",
  setup({ onLoad }) {
    onLoad({ filter: /[\\/](src|dev)[\\/].*\.ts$/ }, async ({ path }) => {
      const define = { "import.meta.url": JSON.stringify(pathToFileURL(path).href) };
      return { contents: (await transform(readFileSync(path, "utf8"), { loader: "ts", define })).code };
    });
  },
};
