import assert from "node:assert/strict";
import { test } from "node:test";
import { thisSession } from "../client/index.ts";
import { testApi } from "../client/testing/test-api.ts";
import { createSession } from "./session.ts";

test("a good answer about the account of before changes nothing", async (t) => {
  let isOvertaken = true;
  const { api } = await testApi(t, async ({ route }) => {
    if (route !== "GET /v1/me") return { accessToken: "a2", refreshToken: "r2" };
    if (isOvertaken) await api.guest();
    return { user: { id: isOvertaken ? "before" : "now" }, organisations: [] };
  });
  const known: (string | undefined)[] = [];
  const session = createSession({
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
  assert.equal(await session.refreshMe(), false);
  isOvertaken = false;
  assert.equal(await session.refreshMe(), true);
  assert.deepEqual(known, ["now"]);
});
