import { attempt } from "../../base/attempt.ts";
import type { Clock } from "../../base/clock.ts";
import { isRecord } from "../../base/is-record.ts";
import type { LogEvent } from "../../base/log.ts";
import type { TokenPair, TokenStore } from "../stores/token-store.ts";
import { ApiError, failure, signedOut } from "./api-error.ts";
import type { Answer } from "./exchange.ts";
import type { ApiRequest } from "./requests.ts";

export type TokensInUseDeps = {
  tokens: Pick<TokenStore, "get" | "set" | "clear">;
  clock: Clock;
  log: LogEvent;
  onSignedOut?: (() => void) | undefined;
  /** Another account signs in without a sign-out in between. */
  onReplaced?: (() => void) | undefined;
  /** Sends a request once, without a token. */
  post(request: ApiRequest): Promise<Answer>;
  errorOf(answer: Answer): Promise<ApiError>;
  /** The answer's content; a broken answer fails. */
  contentOf(answer: Answer): Promise<unknown>;
};

export type TokensInUse = ReturnType<typeof createTokensInUse>;

/**
 * The tokens that requests take along, from a sign-in to the sign-out: a session. Its number keeps one sign-in's
 * requests away from the next one's: a request that began under an earlier number never refreshes, repeats itself
 * or signs anybody out. Check it after every wait.
 */
export function createTokensInUse(deps: TokensInUseDeps) {
  const { tokens, clock, log, post, errorOf, contentOf } = deps;
  let generation = 0;
  let flight: { generation: number; pair: Promise<TokenPair> } | undefined;

  /** `content` is what a sign-in answered; `isJoined`: the last session was a guest's, who has become this account. */
  function begin(content: unknown, { isJoined = false } = {}): void {
    const pair = pairIn(content, clock.now());
    generation++;
    if (!isJoined && tokens.get()) attempt(() => deps.onReplaced?.());
    tokens.set(pair);
  }

  function end(): void {
    generation++;
    attempt(() => tokens.clear());
    attempt(() => deps.onSignedOut?.());
  }

  /** This computer is signed out at once; the server hears of it when it can. */
  function leave(): void {
    const pair = tokens.get();
    end();
    if (pair) sayGoodbye(pair).catch(() => log("logout-unheard"));
  }

  async function sayGoodbye({ accessToken, refreshToken }: TokenPair): Promise<void> {
    const logout = (token: string) =>
      post({ method: "POST", path: "/v1/auth/logout", headers: { Authorization: `Bearer ${token}` } });
    const first = await logout(accessToken);
    await contentOf(first);
    if (first.response.status !== 401) return;
    // The token had run out, but the session goes on at the server.
    const renewed = await post({ method: "POST", path: "/v1/auth/refresh", body: { refreshToken } });
    if (renewed.response.status !== 200) return;
    await contentOf(await logout(pairIn(await contentOf(renewed), clock.now()).accessToken));
  }

  function isStill(begunUnder: number, where: string): boolean {
    if (generation === begunUnder) return true;
    log("session-changed", { code: "session_changed", where });
    return false;
  }

  function mustStillBe(begunUnder: number, where: string): void {
    if (!isStill(begunUnder, where)) throw failure("session_changed");
  }

  /** A new pair, in place of the refused token where there is one. All who ask in one session share one refresh. */
  function refresh(refused?: string): Promise<TokenPair> {
    if (flight?.generation === generation) return flight.pair;
    const own = {
      generation,
      pair: renew(refused, generation).finally(() => {
        if (flight === own) flight = undefined;
      }),
    };
    flight = own;
    return own.pair;
  }

  async function renew(refused: string | undefined, begunUnder: number): Promise<TokenPair> {
    const old = tokens.get();
    if (!old) throw signedOut();
    // An earlier refresh has already brought a new one.
    if (refused !== undefined && old.accessToken !== refused) return old;
    const answer = await post({
      method: "POST",
      path: "/v1/auth/refresh",
      body: { refreshToken: old.refreshToken },
    });
    if (answer.response.status !== 200) {
      const error = await errorOf(answer);
      mustStillBe(begunUnder, "refresh_refused");
      if (error.status === 401 || error.status === 403) end();
      throw error;
    }
    const pair = pairIn(await contentOf(answer), clock.now());
    mustStillBe(begunUnder, "refresh");
    tokens.set(pair);
    return pair;
  }

  return { generation: () => generation, begin, end, leave, isStill, mustStillBe, refresh };
}

function pairIn(content: unknown, now: number): TokenPair {
  const { accessToken, refreshToken, expiresIn } = isRecord(content) ? content : {};
  if (typeof accessToken !== "string" || typeof refreshToken !== "string" || !accessToken || !refreshToken)
    throw new ApiError("internal", { status: 200, message: "Bad answer from the server." });
  const lifeMs = Number(expiresIn) * 1000;
  return { accessToken, refreshToken, ...(lifeMs ? { expiresAt: now + lifeMs } : {}) };
}
