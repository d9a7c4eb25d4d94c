import type { LogEvent } from "../base/log.ts";
import { createTurns } from "../base/turns.ts";
import { ApiError, type Client, codeOf, thisSession } from "../client/index.ts";
import type { AppWindow, SigninAsk } from "./app-window.ts";
import type { ServerRecord } from "./server-settings.ts";

export type SessionDeps = {
  client: Pick<Client, "api" | "setMe">;
  settings: ServerRecord;
  window: Pick<AppWindow, "askSignin" | "guestLimited">;
  log: LogEvent;
};

export type Session = ReturnType<typeof createSession>;

/**
 * Who is here. Nobody has to sign in to begin: without tokens a guest is made, except after somebody signed out on
 * this computer, and except where the server refuses one, which holds for the rest of the run.
 */
export function createSession({ client, settings, window, log }: SessionDeps) {
  const { api } = client;
  let refused: SigninAsk | undefined;
  /** Of two sign-ins at once, the one that is answered last would win. */
  const inTurn = createTurns();

  async function signUp(): Promise<boolean> {
    if (api.signedIn || settings.get().signedOut === true) return false;
    if (refused) {
      window.askSignin(refused);
      return false;
    }
    try {
      const me = await api.guest();
      client.setMe(me ?? (await thisSession(api)(api.getMe)));
      log("guest-session");
      window.guestLimited(false);
      return true;
    } catch (error) {
      const code = codeOf(error);
      log("guest-failed", { code });
      if (code === "signin_required") refused = "device";
      if (code === "not_found") refused = "account";
      if (refused) window.askSignin(refused);
      const { status, details } = error instanceof ApiError ? error : {};
      const wait = Number(details?.retryAfterS);
      if (code === "rate_limited" || status === 429) window.guestLimited(true, wait > 0 ? wait : undefined);
      return false;
    }
  }

  return {
    /** Reads the account's record again; answers whether it could. What can't be read stays as it was. */
    async refreshMe(): Promise<boolean> {
      if (!api.signedIn) return false;
      try {
        client.setMe(await thisSession(api)(api.getMe));
        return true;
      } catch (error) {
        log("me-failed", { code: codeOf(error) });
        return false;
      }
    },
    /** Nobody is signed in, and no guest comes by itself. While the server can't be reached, one may still come. */
    hasNone: () => !api.signedIn && (settings.get().signedOut === true || refused !== undefined),
    inTurn,
    /** Answers whether there is a new guest. */
    ensureGuest: () => inTurn(signUp),
  };
}
