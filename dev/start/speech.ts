import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";
import { fileURLToPath } from "node:url";
import { createPlatform } from "../../src/platform/index.ts";

const listening = fileURLToPath(new URL("../speech/listening-server.mjs", import.meta.url));

/**
 * The speech engine of this machine: whisper-server where it and its model are there, else a server that listens
 * with a smaller engine. Answers the variables that name it, and what stands in for the real thing.
 */
export function speechEngine(env: NodeJS.ProcessEnv): { variables: NodeJS.ProcessEnv; instead?: string } {
  const real = createPlatform().whisper();
  if (existsSync(real.bin) && existsSync(real.model)) return { variables: {} };
  const variables = {
    QUORVEL_WHISPER_SERVER: listening,
    // The listening server has a model of its own; the application only looks whether the named file is there.
    QUORVEL_WHISPER_MODEL: listening,
    QUORVEL_WHISPER_VAD: listening,
  };
  const canListen = (env.PATH ?? "")
    .split(delimiter)
    .some((folder) => existsSync(join(folder, "pocketsphinx_continuous")));
  return canListen
    ? { variables, instead: "speech: pocketsphinx, which understands English only" }
    : {
        variables: {},
        instead: "speech: none here, so meetings wait for it (the README says how to get one)",
      };
}
