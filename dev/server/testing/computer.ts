import { randomUUID } from "node:crypto";
import { systemClock } from "../../../src/base/clock.ts";
import { type ApiOptions, createApi } from "../../../src/client/api/create-api.ts";
import type { MeetingCreateBody } from "../../../src/client/index.ts";
import { createOAuth } from "../../../src/client/oauth/browser-sign-in.ts";
import type { TokenPair } from "../../../src/client/stores/token-store.ts";
import type { MakersServer } from "../start-server.ts";

/** The application's real client on a computer of its own, signed out. Its browser goes where it is sent. */
export function computer(server: MakersServer, given: Partial<ApiOptions> = {}) {
  let pair: TokenPair | null = null;
  const tokens = given.tokens ?? {
    get: () => pair,
    set: (next: TokenPair) => {
      pair = next;
    },
    clear: () => {
      pair = null;
    },
  };
  const api = createApi({
    baseUrl: server.url,
    allowHttpLocal: true,
    // A connection kept from before a restart would fail the first call after it.
    fetch: (address, init) =>
      fetch(address, {
        ...init,
        headers: { ...(init.headers as Record<string, string>), connection: "close" },
      }),
    tokens,
    device: { id: randomUUID(), name: "Kavo on Mac", platform: "macos" },
    clientVersion: "0.1.16",
    clock: systemClock,
    log: () => {},
    testRequests: true,
    ...given,
  });
  const browser = createOAuth({
    openAddress: async (address) => void (await fetch(address)),
    fetch,
    clock: systemClock,
    clientSecret: () => "secret",
    google: server.google,
  });
  return {
    api,
    tokens,
    browser,
    /** As a guest who signs in where one is here. */
    async signIn(email: string, name = "Sarah Haddad") {
      server.control.signInAs({ email, name });
      const { idToken } = await browser.google();
      const guestToken = tokens.get()?.refreshToken;
      return api.signInGoogle({ idToken, ...(guestToken && { guestToken }) });
    },
  };
}

/** A server's meeting that records, not filed anywhere. */
export function newMeeting(given: Partial<MeetingCreateBody> = {}): MeetingCreateBody {
  return {
    id: randomUUID(),
    localId: "2026-11-03-0900",
    title: "Meeting 9:00",
    startedAt: "2026-11-03T09:00:00.000Z",
    timezone: "UTC",
    orgId: null,
    orgState: "unsorted",
    resolvedBy: "auto",
    source: { capture: "mic", surface: null, auto: false },
    context: null,
    status: "recording",
    ...given,
  };
}
