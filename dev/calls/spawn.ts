import { spawn } from "node:child_process";
import type { Platform } from "../../src/platform/index.ts";
import { programOf } from "../build/program-of.ts";

/** A companion that sees the calls of the computer in this file. */
export function callCompanion(computer: string): Pick<Platform, "spawnCallHelper"> {
  const [command, ...args] = programOf(new URL("companion.ts", import.meta.url));
  return {
    spawnCallHelper: (rules) =>
      spawn(command, [...args, computer, rules], { stdio: ["pipe", "pipe", "ignore"] }),
  };
}
