import { failure } from "./api-error.ts";

const LOOPBACK = new Set(["localhost", "127.0.0.1", "[::1]"]);

/**
 * A server's address without query, fragment and closing slashes. Meetings and tokens travel over https only;
 * plain http serves a developer's own server on this computer.
 */
export function checkUrl(address: string, allowHttpLocal = false): string {
  if (!URL.canParse(address)) throw failure("bad_url");
  const url = new URL(address);
  const isLocal = allowHttpLocal && url.protocol === "http:" && LOOPBACK.has(url.hostname);
  if (url.protocol !== "https:" && !isLocal) throw failure("insecure_url");
  return url.origin + url.pathname.replace(/\/+$/, "");
}
