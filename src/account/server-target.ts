import type { PackageMetadata, ServerSettings } from "../app/index.ts";
import type { LogEvent } from "../base/log.ts";
import { DEFAULT_BASE, sameServer } from "../client/index.ts";

/** Whether this run has an account at all: the developer's word, the person's, then the build's. */
export function isServerOn(
  env: NodeJS.ProcessEnv,
  { serverDefault }: Pick<PackageMetadata, "serverDefault">,
  { enabled }: ServerSettings,
): boolean {
  if (env.QUORVEL_SERVER === "1") return true;
  return (enabled === undefined ? serverDefault : enabled) === true;
}

type ServerTarget = { baseUrl: string; allowHttpLocal: boolean };

/** The server that this run talks to. Nothing on the computer can send a release's tokens anywhere else. */
export function serverTarget(
  {
    env,
    release,
    metadata,
  }: { env: NodeJS.ProcessEnv; release: boolean; metadata: Pick<PackageMetadata, "serverUrl"> },
  { url }: ServerSettings,
  log: LogEvent,
): ServerTarget {
  const fixed = metadata.serverUrl || DEFAULT_BASE;
  const developers = env.QUORVEL_SERVER_URL?.trim();
  if (release) {
    if (developers || (url && !sameServer(url, fixed))) log("server-url-ignored");
    return { baseUrl: fixed, allowHttpLocal: false };
  }
  if (developers) return { baseUrl: developers, allowHttpLocal: true };
  return { baseUrl: url || fixed, allowHttpLocal: false };
}
