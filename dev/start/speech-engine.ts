import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";
import { createPlatform } from "../../src/platform/index.ts";
import { listeningSpeech } from "../speech/listening-speech.ts";

/**
 * Settles which speech engine this machine runs: whisper-server where it and its model are there, else a server
 * that listens with a smaller engine. Answers what stands in for the real thing.
 */
export function settleSpeechEngine(env: NodeJS.ProcessEnv): string | undefined {
  const real = createPlatform().whisper();
  if (existsSync(real.bin) && existsSync(real.model)) return undefined;
  const folders = (env.PATH ?? "").split(delimiter);
  if (!folders.some((folder) => existsSync(join(folder, "pocketsphinx_continuous"))))
    return "speech: none here, so meetings wait for it (the README says how to get one)";
  const { bin, model, vad } = listeningSpeech();
  env.QUORVEL_WHISPER_SERVER = bin;
  env.QUORVEL_WHISPER_MODEL = model;
  env.QUORVEL_WHISPER_VAD = vad;
  return "speech: pocketsphinx, which understands English only";
}
