/*
 * Builds a real api client that talks to a scripted server on this computer. The server starts
 * first, because its address is both the client's base URL and the origin of the token store.
 * `options` are spread last, so a test can replace any setting; if it replaces `log` or
 * `onSignedOut`, the client no longer fills the returned `logged` or `signOuts`.
 */
import { join } from "node:path";
import { systemClock } from "../../base/clock.ts";
import { tempFolder } from "../../base/testing/temp-folder.ts";
import { type ApiOptions, createApi } from "../api/create-api.ts";
import { createTokenStore } from "../stores/token-store.ts";
import { type Script, scriptedServer } from "./scripted-server.ts";

const DEVICE = {
  id: "11111111-2222-5333-8444-555555555555",
  name: "Kavo on Mac",
  platform: "macos",
} as const;

/** The real way to a server that answers as the test says; signed in with the tokens "a1" and "r1". */
export async function testApi(
  t: { after(run: () => void): void },
  script: Script,
  options: Partial<ApiOptions> = {},
) {
  const server = await scriptedServer(t, script);
  const tokens = createTokenStore({
    file: join(tempFolder(t), "tokens.bin"),
    keyStore: { available: () => false, encrypt: () => new Uint8Array(), decrypt: () => "" },
    origin: server.url,
  });
  tokens.set({ accessToken: "a1", refreshToken: "r1" });
  const logged: Record<string, unknown>[] = [];
  const signOuts: number[] = [];
  const api = createApi({
    baseUrl: server.url,
    allowHttpLocal: true,
    fetch,
    tokens,
    device: DEVICE,
    clientVersion: "0.1.16",
    clock: systemClock,
    log: (ev, fields) => logged.push({ ev, ...fields }),
    testRequests: false,
    // Pushes 1, 2, 3 and so on, so the length of the list is the number of sign-outs.
    onSignedOut: () => signOuts.push(signOuts.length + 1),
    ...options,
  });
  return { api, server, tokens, logged, signOuts };
}
