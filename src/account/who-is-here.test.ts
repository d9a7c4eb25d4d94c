import assert from "node:assert/strict";
import { test } from "node:test";
import { thisSession } from "../client/index.ts";
import { testApi } from "../client/testing/test-api.ts";
import { createWhoIsHere } from "./who-is-here.ts";

test("a good answer about the account of before changes nothing", async (t) => {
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
