import { cpSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { build } from "esbuild";
import { APP_FILES } from "../../src/platform/app-files.ts";
import { buildPages } from "./pages.ts";

/**
 * The application as a packaged shell runs it: the main process in one file, and the pages and all files that are
 * read at run time at the places they have beside the sources.
 */
export async function buildRelease(root: string, into: string, main = "src/main.ts"): Promise<void> {
  rmSync(into, { recursive: true, force: true });
  mkdirSync(into, { recursive: true });
  await build({
    entryPoints: [join(root, main)],
    outfile: join(into, "src/main.js"),
    bundle: true,
    platform: "node",
    target: "node20",
    format: "esm",
    charset: "utf8",
    external: ["electron"],
    logLevel: "warning",
  });
  for (const file of Object.values(APP_FILES))
    if (existsSync(join(root, file))) cpSync(join(root, file), join(into, file), { recursive: true });
  const { scripts, devDependencies, dependencies, ...about } = JSON.parse(
    readFileSync(join(root, APP_FILES.packageMetadata), "utf8"),
  );
  // What people install has an account, and its minutes come from the server. The sources begin without.
  const quorvel = { ...about.quorvel, serverDefault: true };
  const metadata = JSON.stringify({ ...about, quorvel, main: "src/main.js" }, null, 2);
  writeFileSync(join(into, APP_FILES.packageMetadata), `${metadata}\n`);
  await buildPages(root, join(into, "dist/pages"));
}
