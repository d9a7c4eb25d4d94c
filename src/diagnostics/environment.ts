import { attempt } from "../base/attempt.ts";
import { token } from "../base/token.ts";
import type { Signature } from "./signature.ts";

/** The running build, as events and the exported file describe it. */
export type AppEnv = {
  version: string;
  build: string;
  sig: string;
  /** The signing team, when known. */
  team?: string;
  release: boolean;
  dist: "release" | "dev";
  os: string;
  osVersion: string;
  arch: string;
};

export type PermissionPair = { mic: string; screen: string };

/** What every meeting event says about the computer it happened on. */
export type DiagContext = PermissionPair & Pick<AppEnv, "version" | "build" | "sig" | "release">;

export type EnvironmentDeps = {
  version: string;
  /** Asked anew each time: the build's fingerprint is worked out after the start. */
  build: () => string;
  release: boolean;
  platformId: string;
  arch: string;
  osVersion: string;
  /** The states of the two permissions. They are only read: diagnostics never ask for one. */
  perms: () => { microphone?: unknown; screen?: unknown };
};

export function createEnvironment(deps: EnvironmentDeps, signature: () => Signature) {
  const { release, platformId } = deps;

  function env(): AppEnv {
    const { kind, team } = signature();
    return {
      version: token(deps.version, 32) || "0",
      build: token(attempt(deps.build), 24),
      sig: kind,
      ...(team ? { team } : {}),
      release,
      dist: release ? "release" : "dev",
      os: { darwin: "mac", win32: "win" }[platformId] ?? token(platformId, 12),
      osVersion: token(deps.osVersion, 24),
      arch: token(deps.arch, 12),
    };
  }

  function perm(): PermissionPair {
    const states = attempt(deps.perms);
    return {
      mic: token(states?.microphone, 20) || "unknown",
      screen: token(states?.screen, 20) || "unknown",
    };
  }

  function ctx(): DiagContext {
    const { version, build, sig } = env();
    return { ...perm(), version, build, sig, release };
  }

  return { env, perm, ctx };
}
