import type { EnginePaths, Platform } from "./platform.ts";
import { SCRUB, scrubEnv } from "./release.ts";
import type { Kind } from "./speech-package.ts";
import type { SystemFacts } from "./system-facts.ts";

/** The variables through which the speech pipeline learns its program and models. */
export const ENGINE_VARIABLES = {
  bin: "QUORVEL_WHISPER_SERVER",
  model: "QUORVEL_WHISPER_MODEL",
  vad: "QUORVEL_WHISPER_VAD",
} as const satisfies Record<keyof EnginePaths, string>;

const KIND_OF = { bin: "whisper-server", model: "model", vad: "vad" } as const satisfies Record<
  keyof EnginePaths,
  Kind
>;

/**
 * Asks `find` for each of the engine's files, with the copy that ships inside the app if there is one, and names
 * the download location where nothing was found.
 */
export function enginePaths(
  facts: SystemFacts,
  engineDir: string,
  find: (field: keyof EnginePaths, bundled: string | null) => string | null | undefined,
): EnginePaths {
  const path = (field: keyof EnginePaths) => {
    const kind = KIND_OF[field];
    return (
      find(field, facts.bundled(kind)) || facts.downloaded(kind, engineDir) || facts.joinPath(engineDir, kind)
    );
  };
  return { bin: path("bin"), model: path("model"), vad: path("vad") };
}

/** A release runs the program that ships inside it and the verified models, whatever else the computer offers. */
export function releaseEngine(facts: SystemFacts, engineDir: string): EnginePaths {
  return enginePaths(facts, engineDir, (_, bundled) => bundled);
}

/** Frees a release of the developers' switches, and tells the speech pipeline where its files are. */
export function settleEnvironment(
  platform: Pick<Platform, "release" | "whisper">,
  env: NodeJS.ProcessEnv,
  switches = SCRUB,
): void {
  const release = platform.release();
  if (release) scrubEnv(env, switches);
  const paths = platform.whisper();
  for (const field of ["bin", "model", "vad"] as const)
    if (release || !env[ENGINE_VARIABLES[field]]) env[ENGINE_VARIABLES[field]] = paths[field];
}
