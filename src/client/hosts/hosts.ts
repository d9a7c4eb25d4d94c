import { HOST_PAIRS } from "./build-settings.ts";

/** The two names of one server. */
export type HostPair = (typeof HOST_PAIRS)[number];

/** The one server of a release. */
export const DEFAULT_BASE = `https://${HOST_PAIRS[0].preferred}`;

/** The pair that an https address belongs to. One with a port of its own is another server. */
export function pairOf(address: string): HostPair | undefined {
  const host = /^https:\/\/([^/?#]+)/i.exec(address)?.[1]?.toLowerCase();
  return HOST_PAIRS.find((pair) => pair.preferred === host || pair.legacy === host);
}

/** The same https address under another name of its server. */
export function withHost(address: string, host: string): string {
  return address.replace(/^https:\/\/[^/?#]+/i, `https://${host}`);
}

export function sameServer(one: string | undefined, other: string | undefined): boolean {
  if (!one || !other) return false;
  return one === other || (pairOf(one) !== undefined && pairOf(one) === pairOf(other));
}

/** The name that every version of the application knows a server's tokens by. */
export function storedOrigin(origin: string): string {
  const pair = pairOf(origin);
  return pair ? `https://${pair.legacy}` : origin;
}
