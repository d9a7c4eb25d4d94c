import { spawnSync } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { type BrandRecord, packingConfiguration } from "./configuration.ts";
import { creditsHtml } from "./credits.ts";

type PackOptions = {
  root: string;
  /** The built application. */
  application: string;
  /** Everything that comes of packing lies below it. */
  folder: string;
  /** What the tool is asked for, as `--mac`. */
  target: string[];
  signed: boolean;
  /** A folder with the shell's program, where the tool need not fetch it. */
  shellProgram?: string;
};

const TOOL = "dev/packaging/tool";

/** Packs a built application and answers the folder of the packages. The tool refuses a setting that it doesn't know. */
export function pack({ root, application, folder, target, signed, shellProgram }: PackOptions): string {
  installTool(root);
  const read = (file: string) => JSON.parse(readFileSync(join(root, file), "utf8"));
  const output = join(folder, "packages");
  const written = join(folder, "written");
  rmSync(written, { recursive: true, force: true });
  mkdirSync(written, { recursive: true });
  const credits = join(written, "Credits.html");
  writeFileSync(credits, creditsHtml(root));
  const configuration = packingConfiguration({
    brand: read("brand.json") as BrandRecord,
    resources: join(root, "dev/packaging/resources"),
    output,
    written,
    credits,
    shellVersion: read("package.json").devDependencies.electron,
    shellProgram,
    signed,
  });
  const file = join(written, "configuration.json");
  writeFileSync(file, JSON.stringify(configuration, null, 2));
  // Started in the repository it would take the packages of developers along.
  const program = join(root, TOOL, "node_modules/electron-builder/cli.js");
  const { status } = spawnSync(
    process.execPath,
    [program, ...target, "--config", file, "--projectDir", application],
    {
      stdio: "inherit",
    },
  );
  if (status !== 0) throw new Error("The application could not be packed.");
  return output;
}

/** The tool brings several hundred packages, so it is installed only where something is packed. */
function installTool(root: string): void {
  const cwd = join(root, TOOL);
  const lock = readFileSync(join(cwd, "package-lock.json"), "utf8");
  const mark = join(cwd, "node_modules/.installed-lock");
  if (existsSync(mark) && readFileSync(mark, "utf8") === lock) return;
  console.log("Installing the packing tool …");
  const isWindows = process.platform === "win32";
  const { status } = spawnSync(isWindows ? "npm.cmd" : "npm", ["ci", "--loglevel=error"], {
    cwd,
    stdio: "inherit",
    shell: isWindows,
  });
  if (status !== 0) throw new Error("The packing tool could not be installed (npm ci).");
  writeFileSync(mark, lock);
}
