import { attempt } from "../../base/attempt.ts";
import type { LogEvent, LogLevel } from "../../base/log.ts";
import type { Fetch } from "../api/exchange.ts";
import { type HostPair, pairOf, withHost } from "./hosts.ts";
import { type Unreachable, unreachableReason } from "./unreachable.ts";

type HostSwitchDeps = {
  log: LogEvent;
  diag?: (event: string, fields: Record<string, unknown>, level: LogLevel) => void;
};

export type HostSwitch = ReturnType<typeof createHostSwitch>;

/**
 * Sends every request to the server's preferred name first. One that can't have reached it goes once more to the
 * legacy name, and when that one answers, the rest of the run stays with it. Nothing is remembered for the next
 * run. Neither log nor event names a host or an address.
 */
export function createHostSwitch({ log, diag }: HostSwitchDeps) {
  const onLegacy = new Map<HostPair, Unreachable>();
  const answered = new Set<HostPair>();

  function settleOnLegacy(pair: HostPair, reason: Unreachable): void {
    if (onLegacy.has(pair)) return;
    onLegacy.set(pair, reason);
    const fields = { reason, env: pair.env };
    log("host-fallback", fields);
    attempt(() => diag?.("network.host_fallback", fields, "warn"));
  }

  /** The address under the name that this run uses now. */
  function target(address: string): string {
    const pair = pairOf(address);
    return pair ? withHost(address, onLegacy.has(pair) ? pair.legacy : pair.preferred) : address;
  }

  /** Why the run left the preferred name; undefined while it hasn't. */
  function reasonOf(env: HostPair["env"] = "production"): Unreachable | undefined {
    return [...onLegacy].find(([pair]) => pair.env === env)?.[1];
  }

  return {
    target,
    reasonOf,
    usingLegacy: (env?: HostPair["env"]) => reasonOf(env) !== undefined,

    wrap(fetch: Fetch): Fetch {
      return async (address, init) => {
        const pair = pairOf(address);
        if (!pair || onLegacy.has(pair)) return fetch(target(address), init);
        try {
          const answer = await fetch(target(address), init);
          answered.add(pair);
          return answer;
        } catch (failure) {
          const reason = unreachableReason(failure, mayRepeat(address, init.method));
          if (!reason || init.signal?.aborted || !canSendAgain(init.body)) throw failure;
          const answer = await fetch(withHost(address, pair.legacy), init).catch(() => {
            // Both names out of reach is what being offline looks like.
            throw failure;
          });
          settleOnLegacy(pair, reason);
          return answer;
        }
      };
    },

    /** For a page in the system's browser, which can't be sent again: a name that surely works. */
    confirmed(address: string): string {
      const pair = pairOf(address);
      if (!pair) return address;
      return withHost(address, answered.has(pair) && !onLegacy.has(pair) ? pair.preferred : pair.legacy);
    },
  };
}

/** A rewrite stores nothing on the server: a second one only costs its work. */
function mayRepeat(address: string, method = "GET"): boolean {
  return /^(GET|HEAD)$/i.test(method) || new URL(address).pathname === "/v1/rewrite";
}

function canSendAgain(body: BodyInit | null | undefined): boolean {
  return !(body instanceof ReadableStream);
}
