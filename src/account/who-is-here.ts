import type { LogEvent } from "../base/log.ts";
import { singleFlight } from "../base/single-flight.ts";
import { createTurns } from "../base/turns.ts";
import { ApiError, type Client, codeOf, isGuest, type Me } from "../client/index.ts";
import type { AppWindow, SigninAsk } from "./app-window.ts";
import type { ServerRecord } from "./server-settings.ts";

type WhoIsHereDeps = {
  client: Pick<Client, "api" | "setMe" | "readMe">;
  settings: ServerRecord;
  window: Pick<AppWindow, "askSignin" | "guestLimited">;
  log: LogEvent;
};

export type WhoIsHere = ReturnType<typeof createWhoIsHere>;

/**
 * The account or guest of this computer. Nobody has to sign in to begin: without tokens a guest is made, except after a
 * sign-out on this computer, and except where the server refuses one, which holds for the rest of the run.
 */
export function createWhoIsHere({ client, settings, window, log }: WhoIsHereDeps) {
  const { api } = client;
  let refused: SigninAsk | undefined;
  /** Of two sign-ins at once, the one that is answered last would win. */
  const inTurn = createTurns();
  /** Gives up a request for a guest that the server hasn't answered. */
  let waiting: AbortController | undefined;

  /** A guest's token must go along when somebody signs in, also in a run that never got to read who it is. */
  function rememberWho(me: Me): void {
    const guest = isGuest(me) ? me.user.id : undefined;
    settings.set("guest", guest);
    settings.set("account", guest ? undefined : me.user.id);
  }

  async function signUp(): Promise<boolean> {
    if (api.signedIn || settings.get().signedOut === true) return false;
    if (refused) {
      window.askSignin(refused);
      return false;
    }
    waiting = new AbortController();
    try {
      const me = await api.guest(waiting.signal);
      if (me) client.setMe(me);
      rememberWho(me ?? (await client.readMe()));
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
        rememberWho(await client.readMe());
        return true;
      } catch (error) {
        log("me-failed", { code: codeOf(error) });
        return false;
      }
    },
    /** Lets one sign-in happen at a time. Nobody who signs in waits for a guest. */
    signIn<Result>(work: () => Promise<Result>): Promise<Result> {
      waiting?.abort();
      return inTurn(work);
    },
    /** Answers whether there is a new guest. */
    ensureGuest: singleFlight(() => inTurn(signUp)),
  };
}
