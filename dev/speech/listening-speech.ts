import { fileURLToPath } from "node:url";
import type { EnginePaths } from "../../src/platform/index.ts";

/** The engine for trying the application where the real model can't be had. It has its model inside. */
export function listeningSpeech(): EnginePaths {
  const program = fileURLToPath(new URL("listening-server.mjs", import.meta.url));
  return { bin: program, model: program, vad: program };
}
