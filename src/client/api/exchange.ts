import { randomUUID } from "node:crypto";
import type { Clock } from "../../base/clock.ts";
import type { LogEvent } from "../../base/log.ts";
import type { DeviceBody } from "./account-shapes.ts";
import { failure } from "./api-error.ts";
import type { ApiRequest, Query } from "./requests.ts";

/**
 * What this client can draw: speaker names that are only guessed, and cards of version 1. The server sends
 * neither to a client that doesn't say so.
 */
const CAPS = "suggested-names, cards1";

const TIMEOUT_MS = 30_000;

export type Fetch = (address: string, init: RequestInit) => Promise<Response>;

export type ExchangeDeps = {
  fetch: Fetch;
  clock: Clock;
  /** Hears ids, codes and timings; never a body, a token or an address. */
  log: LogEvent;
  device: Pick<DeviceBody, "platform">;
  clientVersion: string;
  /** Marks the account as a test account from its first request. */
  testRequests: boolean;
};

/** An answer of any status. The request id is the server's, where it gave one. */
export type Answer = { response: Response; requestId: string };

/** Sends a request once, and fails only when no answer came. */
export function createExchange({ fetch, clock, log, device, clientVersion, testRequests }: ExchangeDeps) {
  return async (
    base: string,
    request: ApiRequest & { stream?: true },
    accessToken?: string,
  ): Promise<Answer> => {
    const sentId = randomUUID();
    const startedAt = clock.now();
    const { body, contentType } = payloadOf(request);
    const headers: Record<string, string> = {
      Accept: request.stream ? "text/event-stream" : "application/json",
      "X-Quorvel-Client": `${device.platform}/${clientVersion}`,
      "X-Quorvel-Caps": CAPS,
      "X-Request-Id": sentId,
      ...request.headers,
      ...(testRequests && { "X-Quorvel-Test": "1" }),
      ...(accessToken && { Authorization: `Bearer ${accessToken}` }),
      ...(contentType && { "Content-Type": contentType }),
    };
    const logged = { method: request.method, path: request.path.replace(/[0-9a-f-]{36}/gi, ":id") };

    const line = new AbortController();
    const cancel = () => line.abort();
    if (request.signal?.aborted) cancel();
    request.signal?.addEventListener("abort", cancel, { once: true });
    let isLate = false;
    const timer = request.stream
      ? undefined
      : clock.setTimeout(() => {
          isLate = true;
          line.abort();
        }, request.timeoutMs ?? TIMEOUT_MS);
    try {
      const response = await fetch(base + request.path + queryText(request.query), {
        method: request.method,
        headers,
        signal: line.signal,
        // What was meant for the server goes nowhere else, wherever something on the way points.
        redirect: "error",
        ...(body !== undefined && { body }),
      });
      const requestId = response.headers.get("x-request-id") || sentId;
      log("api", { ...logged, status: response.status, ms: clock.now() - startedAt, requestId });
      return { response, requestId };
    } catch {
      const code = isLate ? "timeout" : request.signal?.aborted ? "aborted" : "network";
      log("api", { ...logged, ok: false, code, requestId: sentId });
      throw failure(code, sentId);
    } finally {
      clock.clearTimeout(timer);
      request.signal?.removeEventListener("abort", cancel);
    }
  };
}

function payloadOf({ body, raw }: ApiRequest): { body?: BodyInit; contentType?: string } {
  if (body !== undefined) return { body: JSON.stringify(body), contentType: "application/json" };
  return raw ? { body: raw.data as Uint8Array<ArrayBuffer>, contentType: raw.contentType } : {};
}

function queryText(query: Query = {}): string {
  const pairs = Object.entries(query)
    .filter(([, value]) => value !== undefined && value !== null && value !== "")
    .map(([name, value]) => `${encodeURIComponent(name)}=${encodeURIComponent(value!)}`);
  return pairs.length > 0 ? `?${pairs.join("&")}` : "";
}
