import { posix } from "node:path";
import type { SystemFacts } from "./system-facts.ts";

/** The folders that macOS and Linux share. The environment is read at each call, never kept. */
export function homeFolders(facts: SystemFacts) {
  const home = () => facts.env("HOME") ?? facts.systemHome();
  const dataDir = () => posix.join(home(), ".quorvel");
  return { home, dataDir, engineDir: () => posix.join(dataDir(), "engine") };
}
