/*
 * Runs whole browser sign-ins against a real loopback port, with a fake browser that requests the
 * redirect address itself and a scripted server in Google's place. The address handed to
 * `openAddress` carries the state and the redirect, so each test reads them from there and decides
 * what to send back. The clock is swapped where a test has to reach a time limit without waiting
 * for it.
 */
import assert from "node:assert/strict";
import { createHash } from "node:crypto";
import { test } from "node:test";
import { type Clock, systemClock } from "../../base/clock.ts";
import { minutes, movedClock } from "../../base/testing/moved-clock.ts";
import { Reply, scriptedServer } from "../testing/scripted-server.ts";
import { createOAuth, type OAuthDeps } from "./browser-sign-in.ts";

/** A browser that goes to an address and comes back as the sign-in page sends it. */
function browser(comeBack: (query: URLSearchParams, redirect: string) => Promise<unknown>) {
  const visited: URL[] = [];
  return {
    visited,
    openAddress: async (address: string) => {
      const url = new URL(address);
      visited.push(url);
      const { searchParams: query } = url;
      // Not awaited, so `openAddress` resolves before the browser is back, and a fault in
      // `comeBack` can't pass for `browser_failed`. Google's address calls the loopback
      // `redirect_uri`, Apple's calls it `redirect`.
      void comeBack(query, (query.get("redirect_uri") ?? query.get("redirect"))!);
    },
  };
}

/** Every wait is a hundredth of what it would be. */
const hurried: Clock = {
  ...systemClock,
  // The 30 seconds that Google has to answer become 300 ms, and the browser's five minutes become
  // 3 seconds.
  setTimeout: (run, ms) => systemClock.setTimeout(run, ms / 100),
};

const oauth = (deps: Partial<OAuthDeps>) =>
  createOAuth({
    openAddress: async () => {},
    fetch,
    clock: systemClock,
    clientSecret: () => "shh",
    ...deps,
  });

test("Google's code is exchanged with the proof that this sign-in asked for it", async (t) => {
  let page = "";
  const { visited, openAddress } = browser(async (query, redirect) => {
    page = await (await fetch(`${redirect}?code=c1&state=${query.get("state")}`)).text();
  });
  const server = await scriptedServer(t, () => ({ id_token: "id" }));
  const google = { authorize: "https://google.example/auth", token: `${server.url}/token` };
  assert.deepEqual(await oauth({ openAddress, google }).google(), { idToken: "id" });
  const asked = visited[0]!.searchParams;
  const form = new URLSearchParams(String(server.seen[0]!.body));
  // The verifier itself appears only in the token form. Hashing it again must give the challenge
  // that went out in the address, which ties the exchange to this sign-in.
  const challenge = createHash("sha256").update(form.get("code_verifier")!).digest("base64url");
  assert.equal(asked.get("code_challenge"), challenge);
  assert.deepEqual(
    [form.get("code"), form.get("client_secret"), form.get("grant_type"), form.get("redirect_uri")],
    ["c1", "shh", "authorization_code", asked.get("redirect_uri")],
  );
  assert.match(page, /You are signed in/);
});

test("what the browser brings back decides how a sign-in ends", async () => {
  // STATE is replaced by the state that was really sent. A cancelled sign-in with a guessed state
  // ends as `state_mismatch`, not `denied`, because the state is checked before the error; a
  // missing state counts as an empty one and fails the same way.
  const cases: [brought: string, outcome: string][] = [
    ["code=c1&state=STATE", "c1"],
    ["error=cancelled&state=STATE", "denied"],
    ["error=unavailable&state=STATE", "provider_unavailable"],
    ["error=invalid&state=STATE", "state_mismatch"],
    ["state=STATE", "no_code"],
    ["error=cancelled&state=guessed", "state_mismatch"],
    ["code=c1", "state_mismatch"],
  ];
  for (const [brought, outcome] of cases) {
    const { openAddress, visited } = browser(async (query, redirect) => {
      // Whatever else knocks at the port ends nothing.
      assert.equal((await fetch(redirect, { method: "POST" })).status, 404);
      // The POST failed on its method, this one fails on its path. Neither marks the callback as
      // taken, so the real one below still counts.
      assert.equal((await fetch(redirect.replace("/cb", "/favicon.ico"))).status, 404);
      await fetch(`${redirect}?${brought.replace("STATE", query.get("state")!)}`);
    });
    // Folds both endings into one text to compare: the code, or the error's message, which
    // `OAuthError` sets to its own code.
    const ended = await oauth({ openAddress })
      .apple({ baseUrl: "https://api.example/" })
      .then(
        ({ code }) => code,
        (error) => error.message,
      );
    assert.equal(ended, outcome, brought);
    // The slash at the end of `baseUrl` is dropped, so the path doesn't start with two.
    assert.equal(visited[0]!.href.split("?")[0], "https://api.example/v1/auth/apple/start");
  }
});

test("a sign-in that nobody finishes closes its port", async () => {
  const clock = movedClock();
  // Each way runs inside `openAddress`, when the port is already listening but the sign-in doesn't
  // yet wait for the callback. Advancing by five minutes reaches the browser's limit exactly.
  const ways: [code: string, inTheBrowser: (cancel: AbortController) => unknown][] = [
    ["browser_timeout", () => clock.advance(minutes(5))],
    ["aborted", (cancel) => cancel.abort()],
    ["browser_failed", () => Promise.reject(new Error("no browser"))],
  ];
  for (const [code, inTheBrowser] of ways) {
    const cancel = new AbortController();
    let redirect = "";
    const openAddress = async (address: string) => {
      redirect = new URL(address).searchParams.get("redirect")!;
      await inTheBrowser(cancel);
    };
    const signIn = oauth({ clock, openAddress }).apple({
      baseUrl: "https://api.example",
      signal: cancel.signal,
    });
    await assert.rejects(signIn, { name: "OAuthError", code });
    // The connection has to be refused: an answer of any status, even 404, would mean that the
    // port is still open.
    await assert.rejects(fetch(redirect));
  }
});

test("Google needs the secret before anything opens, and an ID token in its answer", async (t) => {
  // If the browser were opened after all, the failed assertion would surface as `browser_failed`,
  // and the check for `no_secret` would catch it.
  const without = oauth({ clientSecret: () => "", openAddress: () => assert.fail("opened") });
  assert.equal(without.hasGoogle(), false);
  await assert.rejects(without.google(), { code: "no_secret" });
  // An empty token, a token under a status other than 200, a 200 without a token and silence all
  // end alike. Only the silent one needs the hurried clock.
  for (const answer of [
    new Reply(200, { id_token: "" }),
    new Reply(400, { id_token: "id" }),
    new Reply(200),
    // It falls silent after the browser has said that all is well.
    undefined,
  ]) {
    const { openAddress } = browser((query, redirect) =>
      fetch(`${redirect}?code=c&state=${query.get("state")}`),
    );
    const server = await scriptedServer(t, () => answer);
    const google = { authorize: "https://google.example/auth", token: server.url };
    await assert.rejects(oauth({ clock: hurried, openAddress, google }).google(), {
      code: "exchange_failed",
    });
  }
});
