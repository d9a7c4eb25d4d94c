import { attempt } from "../base/attempt.ts";
import type { LogEvent } from "../base/log.ts";
import { ApiError, type Client, type createOAuth, isGuest, type Me, thisSession } from "../client/index.ts";
import type { Meetings } from "../meetings/index.ts";
import type { ServerRecord } from "./server-settings.ts";
import type { Session } from "./session.ts";

export type Provider = "apple" | "google";

export type SignInDeps = {
  client: Pick<Client, "api" | "tokens" | "bridge" | "getMe" | "setMe">;
  oauth: ReturnType<typeof createOAuth>;
  store: Meetings;
  settings: ServerRecord;
  /** Lets one sign-in happen at a time. */
  inTurn: Session["inTurn"];
  log: LogEvent;
};

type Grant = { idToken: string } | { code: string };

/** Signs in through the system's browser. A guest who does so keeps the meetings. */
export function createSignIn({ client, oauth, store, settings, inTurn, log }: SignInDeps) {
  const { api, tokens, bridge } = client;

  function adopt(me: Me): void {
    const guest = settings.get().joiningGuest;
    if (guest) bridge.adoptGuest(store, guest, me.user.id);
    settings.set("joiningGuest", undefined);
  }

  async function exchange(grant: Grant): Promise<{ moved: number }> {
    const guest = client.getMe();
    const guestToken = isGuest(guest) ? tokens.get()?.refreshToken : undefined;
    if (guestToken) settings.set("joiningGuest", guest?.user.id);
    const joining = guestToken ? { guestToken } : {};
    const signedIn =
      "idToken" in grant
        ? await api.signInGoogle({ ...grant, ...joining })
        : await api.exchange({ ...grant, ...joining });
    client.setMe(null);
    const me = signedIn.me?.user ? signedIn.me : await thisSession(api)(api.getMe);
    if (guestToken) adopt(me);
    client.setMe(me);
    return { moved: Number(signedIn.account?.mergedMeetings) || 0 };
  }

  return {
    /** Fails with what the browser, its provider or the server said. Answers how many meetings came along. */
    async signIn(provider: Provider, signal?: AbortSignal): Promise<{ moved: number }> {
      const cancel = signal ? { signal } : {};
      const grant =
        provider === "google"
          ? await oauth.google(cancel)
          : await oauth.apple({ baseUrl: api.liveBaseUrl, ...cancel });
      const { moved } = await inTurn(() => exchange(grant));
      log("signed-in", { provider, moved });
      return { moved };
    },

    /**
     * The answer to a guest's sign-in may be lost although the server has moved the meetings. Whoever signs in next
     * gets them only if the server says that they are theirs.
     */
    async claimMeetings(): Promise<void> {
      const me = client.getMe();
      const guest = settings.get().joiningGuest;
      if (!guest || !me || isGuest(me)) return;
      const ids = store.ids().flatMap((id) => {
        const server = attempt(() => store.load(id))?.server;
        return server?.user === guest && server.id ? [server.id] : [];
      });
      try {
        const isOwn = ids[0] && !(await thisSession(api)(() => api.getMeeting(ids[0]!))).shared;
        if (isOwn) adopt(me);
      } catch (error) {
        // Without an answer the question stays.
        if (!(error instanceof ApiError) || ![403, 404, 410].includes(error.status)) return;
      }
      settings.set("joiningGuest", undefined);
    },
  };
}
