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
 * the download location where nothing was found. A release asks nobody: it runs the program that ships inside it and
 * the verified models, whatever else the computer offers.
 */
export function enginePaths(
  facts: SystemFacts,
  engineDir: string,
  find: (field: keyof EnginePaths, bundled: string | null) => string | null | undefined,
): EnginePaths {
  const isRelease = facts.release();
  const path = (field: keyof EnginePaths) => {
    const kind = KIND_OF[field];
    const bundled = facts.bundled(kind);
    const found = isRelease ? bundled : find(field, bundled);
    return found || facts.downloaded(kind, engineDir) || facts.joinPath(engineDir, kind);
  };
  return { bin: path("bin"), model: path("model"), vad: path("vad") };
}

/**
 * The first of these places that holds an ffmpeg. A release runs only the one that ships with it. It names a path even where
 * none does: without one, the caller would look for an ffmpeg elsewhere.
 */
export function ffmpegPath(facts: SystemFacts, places: (string | null | undefined)[]): string | null {
  if (facts.release())
    return facts.bundled("ffmpeg") ?? facts.joinPath(facts.appFolder, "engine", "ffmpeg-not-shipped");
  return places.find((file) => file && facts.exists(file)) ?? null;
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
  // The speech server's threads would spin while they wait for each other: on a busy computer they take ten times as
  // long, and the call has less of the processor.
  env.OMP_WAIT_POLICY ??= "passive";
}
