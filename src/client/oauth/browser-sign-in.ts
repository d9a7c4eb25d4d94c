import { createHash, randomBytes, timingSafeEqual } from "node:crypto";
import { attempt } from "../../base/attempt.ts";
import type { Clock } from "../../base/clock.ts";
import { isRecord } from "../../base/is-record.ts";
import type { Fetch } from "../api/exchange.ts";
import { GOOGLE_CLIENT_ID } from "../hosts/build-settings.ts";
import { type Callback, openLoopback } from "./loopback.ts";
import { OAuthError } from "./oauth-error.ts";

/** How long the browser has to come back. */
const BROWSER_MS = 5 * 60_000;
/** How long Google has to answer for the code. */
const TOKEN_MS = 30_000;

const GOOGLE = {
  authorize: "https://accounts.google.com/o/oauth2/v2/auth",
  token: "https://oauth2.googleapis.com/token",
};

export type OAuthDeps = {
  /** Opens an address in the system's browser. */
  openAddress(address: string): Promise<void>;
  fetch: Fetch;
  clock: Clock;
  /** Read anew for each sign-in, and never kept; the empty text when there is none. */
  clientSecret(): string;
  /** Google's two addresses, where a stand-in plays them. */
  google?: { authorize: string; token: string };
};

/**
 * Signing in through the system's browser, which hands a one-time code back to this computer. Neither way holds a
 * token: what it answers goes to the maker's server.
 */
export function createOAuth({ openAddress, fetch, clock, clientSecret, google = GOOGLE }: OAuthDeps) {
  const secretNow = () => attempt(clientSecret) ?? "";

  /** Sends the browser out and answers the code that it came back with. */
  async function visit(
    addressFor: (redirectUri: string, state: string) => string,
    signal: AbortSignal | undefined,
  ): Promise<{ code: string; redirectUri: string }> {
    const { redirectUri, callback, close } = await openLoopback({ clock, timeoutMs: BROWSER_MS, signal });
    const state = randomText(24);
    if (signal?.aborted) throw new OAuthError("aborted");
    try {
      await openAddress(addressFor(redirectUri, state));
    } catch {
      close();
      throw new OAuthError("browser_failed");
    }
    return { code: codeIn(await callback, state), redirectUri };
  }

  return {
    hasGoogle: () => secretNow() !== "",

    async google({ signal }: { signal?: AbortSignal } = {}): Promise<{ idToken: string }> {
      const secret = secretNow();
      if (!secret) throw new OAuthError("no_secret");
      const verifier = randomText(48);
      const { code, redirectUri } = await visit((redirect, state) => {
        const query = new URLSearchParams({
          client_id: GOOGLE_CLIENT_ID,
          redirect_uri: redirect,
          response_type: "code",
          scope: "openid email profile",
          state,
          code_challenge: createHash("sha256").update(verifier).digest("base64url"),
          code_challenge_method: "S256",
          prompt: "select_account",
        });
        return `${google.authorize}?${query}`;
      }, signal);
      const form = new URLSearchParams({
        code,
        client_id: GOOGLE_CLIENT_ID,
        client_secret: secret,
        redirect_uri: redirectUri,
        grant_type: "authorization_code",
        code_verifier: verifier,
      });
      return { idToken: await idTokenFor(form, signal) };
    },

    /** `baseUrl` is the maker's server, which does Apple's side of it. */
    async apple({ baseUrl, signal }: { baseUrl: string; signal?: AbortSignal }): Promise<{ code: string }> {
      const start = `${baseUrl.replace(/\/+$/, "")}/v1/auth/apple/start`;
      const { code } = await visit(
        (redirect, state) => `${start}?${new URLSearchParams({ state, redirect })}`,
        signal,
      );
      return { code };
    },
  };

  async function idTokenFor(form: URLSearchParams, signal: AbortSignal | undefined): Promise<string> {
    let answer: unknown;
    const line = new AbortController();
    const cut = () => line.abort();
    signal?.addEventListener("abort", cut, { once: true });
    const timer = clock.setTimeout(cut, TOKEN_MS);
    try {
      const response = await fetch(google.token, {
        method: "POST",
        headers: { "Content-Type": "application/x-www-form-urlencoded", Accept: "application/json" },
        body: form.toString(),
        signal: line.signal,
      });
      answer = response.status === 200 && (await response.json());
    } catch {
      throw new OAuthError(signal?.aborted ? "aborted" : "exchange_failed");
    } finally {
      clock.clearTimeout(timer);
      signal?.removeEventListener("abort", cut);
    }
    const idToken = isRecord(answer) && answer.id_token;
    if (typeof idToken !== "string" || !idToken) throw new OAuthError("exchange_failed");
    return idToken;
  }
}

/** The state comes first: an answer that is not this sign-in's says nothing, not even its error. */
function codeIn({ code, state, error }: Callback, sent: string): string {
  if (!isSameText(state, sent)) throw new OAuthError("state_mismatch");
  if (error === "unavailable") throw new OAuthError("provider_unavailable");
  if (error === "invalid") throw new OAuthError("state_mismatch");
  if (error) throw new OAuthError("denied");
  if (!code) throw new OAuthError("no_code");
  return code;
}

/** Takes the same time however much of the text is right. */
function isSameText(one: string, other: string): boolean {
  const [a, b] = [Buffer.from(one), Buffer.from(other)];
  return a.length === b.length && timingSafeEqual(a, b);
}

function randomText(bytes: number): string {
  return randomBytes(bytes).toString("base64url");
}
