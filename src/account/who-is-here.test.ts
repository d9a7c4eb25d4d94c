import assert from "node:assert/strict";
import { test } from "node:test";
import { systemClock } from "../base/clock.ts";
import { until } from "../base/testing/until.ts";
import { within } from "../base/within.ts";
import { thisSession } from "../client/api/this-session.ts";
import { testApi } from "../client/testing/test-api.ts";
import { createWhoIsHere } from "./who-is-here.ts";

test("an answer that comes after another account has signed in changes nothing", async (t) => {
  let isOvertaken = true;
  const { api } = await testApi(t, async ({ route }) => {
    if (route !== "GET /v1/me") return { accessToken: "a2", refreshToken: "r2" };
    if (isOvertaken) await api.guest();
    return { user: { id: isOvertaken ? "before" : "now" }, organisations: [] };
  });
  const known: (string | undefined)[] = [];
  const whoIsHere = createWhoIsHere({
    client: {
      api,
      setMe() {},
      async readMe() {
        const me = await thisSession(api)(api.getMe);
        known.push(me.user.id);
        return me;
      },
    },
    settings: { get: () => ({}), set() {} },
    window: { askSignin() {}, guestLimited() {} },
    log() {},
  });
  assert.equal(await whoIsHere.refreshMe(), false);
  isOvertaken = false;
  assert.equal(await whoIsHere.refreshMe(), true);
  assert.deepEqual(known, ["now"]);
});

test("a sign-in doesn't wait for a guest whom the server is slow to make", async (t) => {
  const { api, tokens, server } = await testApi(t, () => undefined);
  tokens.clear();
  const whoIsHere = createWhoIsHere({
    client: { api, setMe() {}, readMe: api.getMe },
    settings: { get: () => ({}), set() {} },
    window: { askSignin() {}, guestLimited() {} },
    log() {},
  });
  const guest = whoIsHere.ensureGuest();
  await until(() => server.seen.length > 0, "the question");
  const signedIn = whoIsHere.signIn(async () => "signed in");
  assert.equal(await within(systemClock, signedIn, 5000, "the sign-in"), "signed in");
  assert.equal(await guest, false);
});
