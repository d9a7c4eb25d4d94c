import { spawn } from "node:child_process";
import { createRequire } from "node:module";
import { fileURLToPath, pathToFileURL } from "node:url";
import type { Platform } from "../../src/platform/index.ts";

const program = fileURLToPath(new URL("companion.ts", import.meta.url));
const tsx = pathToFileURL(createRequire(import.meta.url).resolve("tsx")).href;

/** The platform with a companion that sees the calls of the computer in this file. */
export const withCalls = (platform: Platform, computer: string): Platform => ({
  ...platform,
  spawnCallHelper: (rules) =>
    spawn(process.execPath, ["--import", tsx, program, computer, rules], {
      stdio: ["pipe", "pipe", "ignore"],
    }),
});
