import { type ChildProcess, spawn } from "node:child_process";
import { join } from "node:path";
import type { Platform } from "../../src/platform/index.ts";
import { programOf } from "../build/program-of.ts";

/** The keyboard companion's place on this machine, and the sounds of a rewrite: both are in its small window. */
export function keyboardCompanion(dataDir: string): Pick<Platform, "spawnShiftHelper" | "cue"> {
  const [command, ...args] = programOf(new URL("../companion/program.ts", import.meta.url));
  let child: ChildProcess | undefined;
  return {
    spawnShiftHelper() {
      const profile = join(dataDir, "companion");
      child = spawn(command, [...args, profile], { stdio: ["pipe", "pipe", "inherit", "ipc"] });
      return child;
    },
    cue(kind) {
      if (child?.connected) child.send(kind);
    },
  };
}
