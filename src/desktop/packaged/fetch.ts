import type { Desktop } from "../desktop.ts";
import type { Shell } from "./create.ts";

/** The codes under which Node.js knows the same failures: by them the application tells why a server can't be reached. */
const CODES: Record<string, string> = {
  ERR_NAME_NOT_RESOLVED: "ENOTFOUND",
  ERR_INTERNET_DISCONNECTED: "ENETUNREACH",
  ERR_ADDRESS_UNREACHABLE: "EHOSTUNREACH",
  ERR_CONNECTION_REFUSED: "ECONNREFUSED",
  ERR_CONNECTION_FAILED: "ECONNREFUSED",
  ERR_CONNECTION_TIMED_OUT: "UND_ERR_CONNECT_TIMEOUT",
  // The proxy isn't there, or can't reach the name either.
  ERR_PROXY_CONNECTION_FAILED: "ECONNREFUSED",
  ERR_TUNNEL_CONNECTION_FAILED: "ECONNREFUSED",
  ERR_CONNECTION_RESET: "ECONNRESET",
  ERR_CONNECTION_CLOSED: "ECONNRESET",
  ERR_EMPTY_RESPONSE: "ECONNRESET",
  ERR_NETWORK_CHANGED: "ECONNRESET",
  ERR_NETWORK_IO_SUSPENDED: "ECONNRESET",
};

/** Requests by way of the shell's network, which knows the system's proxy and certificates. */
export function shellFetch({ app, net }: Shell): Desktop["fetch"] {
  return async (address, init) => {
    // The shell has no network before that.
    await app.whenReady();
    try {
      return await net.fetch(address, { ...init, credentials: "omit", cache: "no-store" });
    } catch (error) {
      if (init.signal?.aborted) throw error;
      throw new TypeError("fetch failed", { cause: withCode(error) });
    }
  };
}

/** The shell's network names a failure in the error's text alone: "net::ERR_CERT_AUTHORITY_INVALID". */
function withCode(error: unknown): unknown {
  const name = error instanceof Error && /net::(ERR_\w+)/.exec(error.message)?.[1];
  if (!name) return error;
  return Object.assign(error, { code: CODES[name] ?? name.replace(/^ERR_CERT_/, "CERT_") });
}
