import { existsSync, readFileSync } from "node:fs";
import { join, relative } from "node:path";
import { fileURLToPath } from "node:url";
import { buildSync } from "esbuild";
import { atomicWrite } from "../../src/base/atomic-write.ts";

const root = fileURLToPath(new URL("../..", import.meta.url));
const built = new Map<string, string>();

/**
 * A developer's program, as a command with its first arguments. It is built, since people wait for it:
 * from its sources it would take ten times as long to start.
 */
export function programOf(file: URL): [command: string, ...args: string[]] {
  const program = built.get(file.href) ?? build(file);
  built.set(file.href, program);
  return [process.execPath, program];
}

function build(file: URL): string {
  const source = fileURLToPath(file);
  const {
    outputFiles: [bundle],
  } = buildSync({
    entryPoints: [source],
    bundle: true,
    platform: "node",
    format: "esm",
    packages: "external",
    // It finds what lies beside its sources.
    define: { "import.meta.url": JSON.stringify(file.href) },
    write: false,
  });
  const program = join(root, "dist/programs", relative(root, source).replace(/\.ts$/, ".mjs"));
  const { contents } = bundle!;
  // Others may be starting it just now.
  if (!existsSync(program) || !readFileSync(program).equals(contents)) atomicWrite(program, contents);
  return program;
}
