import { isRecord } from "../../base/is-record.ts";

/** Why a request can't have reached the server: then it may go once more, to the server's other name. */
export type Unreachable = "dns" | "connect" | "tls" | "reset";

const REASONS: Record<string, Unreachable> = {
  ENOTFOUND: "dns",
  EAI_AGAIN: "dns",
  ECONNREFUSED: "connect",
  EHOSTUNREACH: "connect",
  ENETUNREACH: "connect",
  UND_ERR_CONNECT_TIMEOUT: "connect",
  UNABLE_TO_VERIFY_LEAF_SIGNATURE: "tls",
  DEPTH_ZERO_SELF_SIGNED_CERT: "tls",
  SELF_SIGNED_CERT_IN_CHAIN: "tls",
};

/**
 * The reason that a failure gives, in itself or in what caused it. A reset tells only that the line broke, perhaps
 * after the server had done the work: it counts when the request may be done twice.
 */
export function unreachableReason(failure: unknown, mayRepeat: boolean): Unreachable | undefined {
  for (const { code, message } of causesOf(failure, new Set())) {
    if (typeof code !== "string") continue;
    const reason = REASONS[code] ?? (/^(CERT_|ERR_TLS_|ERR_SSL_)/.test(code) ? "tls" : undefined);
    if (reason) return reason;
    if (code !== "ECONNRESET") continue;
    if (/before secure TLS connection was established/i.test(String(message))) return "tls";
    if (mayRepeat) return "reset";
  }
  return undefined;
}

/** The failure, the attempts it sums up (a host has several addresses) and their causes. */
function* causesOf(failure: unknown, seen: Set<unknown>): Generator<Record<string, unknown>> {
  if (!isRecord(failure) || seen.has(failure)) return;
  seen.add(failure);
  const { errors, cause } = failure;
  yield failure;
  if (Array.isArray(errors)) for (const error of errors.toReversed()) yield* causesOf(error, seen);
  yield* causesOf(cause, seen);
}
