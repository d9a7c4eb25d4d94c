import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import type { Clock, Timer } from "../../base/clock.ts";
import { type OAuthCode, OAuthError } from "./oauth-error.ts";

/** What the browser brought back; empty texts where it brought nothing. */
export type Callback = { code: string; state: string; error: string };

type Loopback = { redirectUri: string; callback: Promise<Callback>; close(): void };

type LoopbackOptions = { clock: Clock; timeoutMs: number; signal?: AbortSignal | undefined };

/**
 * Listens on this computer for the one callback of a browser sign-in, on a port that the system chooses. Whatever
 * comes first ends it: the callback, the time limit, the signal, `close` or a fault of the listener.
 */
export function openLoopback({ clock, timeoutMs, signal }: LoopbackOptions): Promise<Loopback> {
  let timer: Timer | undefined;
  let isTaken = false;
  let settle: (outcome: Callback | OAuthError) => void = () => {};
  const callback = new Promise<Callback>((resolve, reject) => {
    settle = (outcome) => (outcome instanceof OAuthError ? reject(outcome) : resolve(outcome));
  });
  // A sign-in that ends before it waits has nobody to tell.
  callback.catch(() => undefined);

  const server = createServer((request, response) => {
    const query = isTaken || request.method !== "GET" ? undefined : callbackQuery(request.url);
    if (!query) {
      response.writeHead(404, { "Content-Type": "text/plain" }).end("Not found");
      return;
    }
    isTaken = true;
    const text = (name: string) => query.get(name) ?? "";
    const brought = { code: text("code"), state: text("state"), error: text("error") };
    // Closing earlier would cut off the page that the person is about to read.
    response.once("close", () => finish(brought));
    showResult(response, brought.code !== "" && brought.error === "");
  });

  function finish(outcome: Callback | OAuthError): void {
    clock.clearTimeout(timer);
    signal?.removeEventListener("abort", abort);
    server.close();
    server.closeAllConnections();
    settle(outcome);
  }
  const fail = (code: OAuthCode) => finish(new OAuthError(code));
  const abort = () => fail("aborted");

  return new Promise((opened, failed) => {
    server.on("error", () => {
      fail("loopback_failed");
      failed(new OAuthError("loopback_failed"));
    });
    server.listen(0, "127.0.0.1", () => {
      const { port } = server.address() as AddressInfo;
      timer = clock.setTimeout(() => fail("browser_timeout"), timeoutMs);
      signal?.addEventListener("abort", abort, { once: true });
      if (signal?.aborted) abort();
      opened({ redirectUri: `http://127.0.0.1:${port}/cb`, callback, close: abort });
    });
  });
}

function callbackQuery(address = ""): URLSearchParams | undefined {
  const here = "http://127.0.0.1";
  const url = URL.canParse(address, here) ? new URL(address, here) : undefined;
  return url?.pathname === "/cb" ? url.searchParams : undefined;
}

function showResult(response: ServerResponse, isSignedIn: boolean): void {
  const [heading, line] = isSignedIn
    ? ["You are signed in", "You can close this tab and go back to Kavo."]
    : ["Sign-in did not finish", "Go back to Kavo and try again."];
  response.writeHead(200, {
    "Content-Type": "text/html; charset=utf-8",
    "Cache-Control": "no-store",
    Connection: "close",
  });
  response.end(`<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>Kavo</title>
<style>
body { margin: 0; min-height: 100vh; display: grid; place-items: center; text-align: center; font: 16px system-ui, sans-serif; color-scheme: light dark }
</style>
</head>
<body><main><h1>${heading}</h1><p>${line}</p></main></body>
</html>
`);
}
