import { createRequire } from "node:module";
import { fileURLToPath, pathToFileURL } from "node:url";

/** The stand-in for the owner's language model, as a command with its first arguments. */
export function languageModel(): [command: string, ...args: string[]] {
  const loader = pathToFileURL(createRequire(import.meta.url).resolve("tsx")).href;
  return [process.execPath, "--import", loader, fileURLToPath(new URL("pi.ts", import.meta.url))];
}
