import { createRequire } from "node:module";
import { fileURLToPath, pathToFileURL } from "node:url";

/** A program of this folder or another one, as a command with its first arguments. */
export function programOf(file: URL): [command: string, ...args: string[]] {
  const loader = pathToFileURL(createRequire(import.meta.url).resolve("tsx")).href;
  return [process.execPath, "--import", loader, fileURLToPath(file)];
}

/** The stand-in for the owner's language model. */
export const languageModel = () => programOf(new URL("pi.ts", import.meta.url));
/** The stand-in for the other command line that rewrites drafts. */
export const codex = () => programOf(new URL("codex.ts", import.meta.url));
