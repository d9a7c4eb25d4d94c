import { spawnSync } from "node:child_process";
import { importFaults } from "./import-rules.ts";

/** Format, lint, types and the import rules of the rooms; all of them run, so that one look shows every fault. */
export function runChecks(): boolean {
  const tool = (name: string, args: string[]) =>
    spawnSync(process.execPath, [`node_modules/${name}`, ...args], { stdio: "inherit" }).status === 0;
  const clean = tool("@biomejs/biome/bin/biome", ["check", "--error-on-warnings", "."]);
  const typed = tool("typescript/bin/tsc", ["--noEmit"]);
  const faults = importFaults(process.cwd());
  for (const fault of faults) console.error(fault);
  if (clean && typed && faults.length === 0) console.log("Format, lint, types and import rules: in order.");
  return clean && typed && faults.length === 0;
}
