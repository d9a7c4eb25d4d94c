import assert from "node:assert/strict";
import { test } from "node:test";
import { until } from "../../base/testing/until.ts";
import { DEFAULT_BASE } from "../hosts/hosts.ts";
import { Reply, type Seen } from "../testing/scripted-server.ts";
import { testApi } from "../testing/test-api.ts";

const tokenOf = ({ headers }: Seen) => headers.authorization?.replace("Bearer ", "");
const refused = new Reply(401, { error: { code: "unauthorized" } });
const me = { user: { id: "u" }, organisations: [] };
const pair = (n: number) => ({ accessToken: `a${n}`, refreshToken: `r${n}` });

test("requests refused together share one refresh, and each goes out again", async (t) => {
  const { api, server, tokens } = await testApi(t, (seen) => {
    if (seen.route === "POST /v1/auth/refresh") return { ...pair(2), expiresIn: 60 };
    return tokenOf(seen) === "a2" ? { ...me, items: [] } : refused;
  });
  await Promise.all([api.getMe(), api.listMeetings()]);
  const refreshes = server.seen.filter(({ route }) => route === "POST /v1/auth/refresh");
  assert.deepEqual(
    refreshes.map(({ body, headers }) => [body, headers.authorization]),
    [[{ refreshToken: "r1" }, undefined]],
  );
  assert.equal(tokens.get()?.refreshToken, "r2");
  assert.equal(api.generation, 0);
});

test("tokens can be renewed before they are refused", async (t) => {
  const { api, server, tokens } = await testApi(t, () => pair(server.seen.length + 1));
  assert.deepEqual(await Promise.all([api.refresh(), api.refresh()]), [pair(2), pair(2)]);
  assert.deepEqual(tokens.get(), pair(2));
  await api.refresh();
  assert.deepEqual(
    server.seen.map(({ body }) => body),
    [{ refreshToken: "r1" }, { refreshToken: "r2" }],
  );
});

test("only the server's own refusal signs the person out", async (t) => {
  const page = { "Content-Type": "text/html; charset=utf-8" };
  const cases = [
    { says: new Reply(403), code: "forbidden", isSignedOut: true },
    { says: new Reply(401), code: "unauthorized", isSignedOut: true },
    { says: new Reply(503), code: "not_ready", isSignedOut: false },
    { says: { accessToken: "a2" }, code: "internal", isSignedOut: false },
    // A network that wants a sign-in of its own, or a company's filter.
    { says: new Reply(403, "Sign in", page), code: "network", isSignedOut: false },
    { says: new Reply(401, "Sign in", page), code: "network", isSignedOut: false },
    // What stands before a server that is being updated.
    { says: new Reply(404, "default backend", page), code: "network", isSignedOut: false },
    // Refreshed, but the new token is refused as well.
    { says: pair(2), code: "unauthorized", isSignedOut: true },
  ];
  for (const { says, code, isSignedOut } of cases) {
    const { api, tokens, signOuts } = await testApi(t, ({ route }) =>
      route === "POST /v1/auth/refresh" ? says : refused,
    );
    await assert.rejects(api.getMe(), { name: "ApiError", code });
    assert.equal(tokens.get() === null, isSignedOut, code);
    assert.equal(signOuts.length, isSignedOut ? 1 : 0);
  }
});

test("a refresh whose answer was cut off keeps the person signed in and may be tried again", async (t) => {
  const { api, tokens } = await testApi(t, ({ route }, response) => {
    if (route !== "POST /v1/auth/refresh") return refused;
    response.writeHead(200, { "Content-Length": "100" }).write('{"accessToken":"a2",');
    setImmediate(() => response.destroy());
  });
  await assert.rejects(api.getMe(), { code: "network", status: 0 });
  assert.deepEqual(tokens.get(), pair(1));
});

test("nothing of one session touches the next", async (t) => {
  const meanwhile = async (switchAt: string) => {
    const { api, server, tokens, signOuts } = await testApi(t, async (seen) => {
      if (seen.route === switchAt) await api.guest();
      if (seen.route === "POST /v1/auth/guest") return pair(9);
      return seen.route === "POST /v1/auth/refresh" ? pair(2) : refused;
    });
    await assert.rejects(api.getMe(), { code: "session_changed", status: 0 });
    assert.deepEqual(tokens.get(), pair(9));
    assert.equal(signOuts.length, 0);
    return server.routes();
  };
  assert.deepEqual(await meanwhile("GET /v1/me"), ["GET /v1/me", "POST /v1/auth/guest"]);
  assert.equal((await meanwhile("POST /v1/auth/refresh")).at(-1), "POST /v1/auth/guest");
});

test("signing in keeps the tokens, carries the guest's, and starts a new session", async (t) => {
  const { api, server, tokens } = await testApi(t, () => ({
    ...pair(5),
    me,
    account: { mergedMeetings: 2 },
  }));
  const signedIn = await api.signInGoogle({ idToken: "id", guestToken: "r1" });
  assert.deepEqual([signedIn.me?.user.id, signedIn.moved], ["u", 2]);
  assert.equal(api.generation, 1);
  assert.equal(tokens.get()?.accessToken, "a5");
  const [{ headers, body }] = server.seen as [Seen];
  assert.equal(headers.authorization, undefined);
  assert.deepEqual(body, {
    idToken: "id",
    guestToken: "r1",
    device: {
      id: "11111111-2222-5333-8444-555555555555",
      name: "Kavo on Mac",
      platform: "macos",
      appVersion: "0.1.16",
    },
  });
});

test("a new guest first asks something that another host may answer", async (t) => {
  const asked: string[] = [];
  const { api } = await testApi(t, () => undefined, {
    baseUrl: DEFAULT_BASE,
    fetch: async (address, { method }) => {
      asked.push(`${method} ${address.replace(DEFAULT_BASE, "")}`);
      return method === "GET" ? Promise.reject(new Error("offline")) : Response.json(pair(2));
    },
  });
  assert.equal(await api.guest(), undefined);
  assert.deepEqual(asked, ["GET /v1/config", "POST /v1/auth/guest"]);
});

test("signing out ends this session at once, whatever the server says or doesn't, and never a later one", async (t) => {
  const { api, server, tokens } = await testApi(t, ({ route }) =>
    route === "POST /v1/auth/guest" ? pair(2) : undefined,
  );
  const before = api.generation;
  await api.guest();
  assert.deepEqual(await api.logout(before), { signedOut: false, sessionChanged: true });
  assert.deepEqual(server.routes(), ["POST /v1/auth/guest"]);
  assert.deepEqual(await api.logout(), { signedOut: true });
  assert.equal(tokens.get(), null);
  await assert.rejects(api.getMe(), { code: "unauthorized", status: 401, message: "Signed out." });
  await until(() => server.seen.length === 2, "the server's share");
  assert.equal(tokenOf(server.seen[1]!), "a2");
});

test("the server hears of a sign-out also when the token had run out", async (t) => {
  const { api, server, tokens, signOuts } = await testApi(t, (seen) => {
    if (seen.route === "POST /v1/auth/refresh") return pair(2);
    return tokenOf(seen) === "a2" ? new Reply(204) : refused;
  });
  await api.logout();
  assert.equal(signOuts.length, 1);
  await until(() => server.seen.length === 3, "the second try");
  assert.deepEqual([server.routes().at(-1), tokenOf(server.seen[2]!)], ["POST /v1/auth/logout", "a2"]);
  assert.equal(tokens.get(), null, "its new tokens are nobody's");

  let heard = 0;
  api.onSignedOut(() => heard++);
  tokens.set(pair(2));
  await api.logout();
  assert.deepEqual([signOuts.length, heard], [1, 1], "another one hears of it now");
});

test("an account is deleted although the server doesn't know the reason", async (t) => {
  const { api, server, tokens } = await testApi(t, ({ body }) =>
    (body as { reason?: string }).reason ? new Reply(400) : { deleted: true },
  );
  const answer = await api.deleteAccount("none", { analyticsOff: true });
  assert.deepEqual(answer, { appleRevoke: null, reasonDropped: true });
  const base = { confirm: "DELETE", analyticsOff: true };
  assert.deepEqual(
    server.seen.map(({ body }) => body),
    [{ ...base, reason: "none" }, base],
  );
  assert.equal(tokens.get(), null);
});
