import assert from "node:assert/strict";
import { test } from "node:test";
import { unreachableReason } from "../../client/hosts/unreachable.ts";
import type { Shell } from "./create.ts";
import { shellFetch } from "./fetch.ts";

/** The shell's network, which fails with this. */
const failing = (text: string) =>
  shellFetch({
    app: { whenReady: async () => {} },
    net: { fetch: () => Promise.reject(new Error(text)) },
  } as unknown as Shell);

test("why the shell's network reached nobody is understood as Node's own failure is", async () => {
  const cases: [text: string, once: string | undefined, twice: string | undefined][] = [
    ["net::ERR_NAME_NOT_RESOLVED", "dns", "dns"],
    ["net::ERR_INTERNET_DISCONNECTED", "connect", "connect"],
    ["net::ERR_CONNECTION_TIMED_OUT", "connect", "connect"],
    ["net::ERR_TUNNEL_CONNECTION_FAILED", "connect", "connect"],
    ["net::ERR_CERT_AUTHORITY_INVALID", "tls", "tls"],
    ["net::ERR_SSL_PROTOCOL_ERROR", "tls", "tls"],
    ["net::ERR_NETWORK_CHANGED", undefined, "reset"],
    ["net::ERR_TOO_MANY_REDIRECTS", undefined, undefined],
    ["Attempted to redirect, but redirect policy was 'error'", undefined, undefined],
  ];
  for (const [text, once, twice] of cases) {
    const failure = await failing(text)("https://maker", {}).catch((error: unknown) => error);
    assert.match(String(failure), /fetch failed/);
    assert.deepEqual(
      [unreachableReason(failure, false), unreachableReason(failure, true)],
      [once, twice],
      text,
    );
  }
});

test("a request that was called off fails as such", async () => {
  const line = new AbortController();
  line.abort();
  await assert.rejects(failing("The operation was aborted")("https://maker", { signal: line.signal }), {
    message: "The operation was aborted",
  });
});
