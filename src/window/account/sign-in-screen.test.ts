import assert from "node:assert/strict";
import { type TestContext, test } from "node:test";
import { until } from "../../base/testing/until.ts";
import type { MeetingRecord } from "../../record/index.ts";
import { meeting } from "../testing/a-meeting.ts";
import { aWindow } from "../testing/a-window.ts";

test("of two presses the last one signs in; cancelled and refused attempts leave the guest alone", async (t) => {
  const { act, state, signIn, server, shows, store } = await aWindow(t);
  const { trouble, signInAs } = server.control;
  await shows("the providers", ({ signin }) => signin.providers.apple);

  const slow = trouble("GET /v1/auth/apple/start", { delayMs: 400 });
  const first = act("signin", { provider: "apple" });
  assert.equal(state().signin.pending, "apple");
  const second = act("signin", { provider: "apple" });
  assert.deepEqual(await first, { ok: true });
  assert.equal(state().signin.pending, "apple");
  await act("signin:cancel");
  assert.deepEqual(await second, { ok: true });
  assert.deepEqual([state().signin.pending, state().notice], [null, null]);
  slow();

  signInAs({ error: "access_denied" });
  assert.deepEqual(await act("signin", { provider: "apple" }), { ok: false, error: "denied" });
  trouble("POST /v1/auth/exchange", { status: 403, code: "forbidden", times: 1 });
  await signIn();
  assert.equal(state().notice?.code, "rejected");
  assert.equal(state().me?.user.kind, "guest");

  const { id } = await meeting(store);
  assert.deepEqual(await signIn(), { ok: true });
  assert.equal(state().notice?.text, "Signed in. Your meeting is now in your account.");
  const { name, provider, guest } = state().settings.account!;
  assert.deepEqual([name, provider, guest], ["Sarah Haddad", "apple", false]);
  assert.equal(store.load(id).server?.user, state().me!.user.id);
});

test("after the sign-in in the browser, the screen says that the server has yet to answer", async (t) => {
  const { state, signIn, server, shows } = await aWindow(t);
  let answer = () => {};
  server.control.trouble("POST /v1/auth/exchange", { until: new Promise((done) => (answer = done)) });
  const company = signIn("sarah@acme.example", "Sarah at Acme");
  await shows("the browser's return", ({ signin }) => signin.isBack === true);
  answer();
  assert.deepEqual(await company, { ok: true });
  assert.deepEqual([state().signin.isBack, state().settings.account?.name], [undefined, "Sarah at Acme"]);
});

test("the sign-in screen says why the server asks for it, also when the person then asks for it, too", async (t) => {
  const { act, state, controller, server, client } = await aWindow(t);
  controller.askSignin("quota", "timeLimit");
  assert.deepEqual(
    [state().view, state().signin.reason, state().signin.limitReason],
    ["signin", "quota", "timeLimit"],
  );
  controller.askSignin("user");
  assert.equal(state().signin.reason, "quota");
  await act("signin:dismiss");
  assert.equal(state().view, "onboarding");

  // The server takes the session back.
  server.control.trouble("POST /v1/auth/refresh", { status: 401, code: "unauthorized" });
  server.control.expireTokens();
  await client.api.getHome().catch(() => {});
  assert.deepEqual([state().view, state().signin.reason, state().signedIn], ["signin", "expired", false]);
});

test("'Not now' throws a refused recording away, but never one in which somebody was heard", async (t) => {
  const { act, controller, store, server, told, state } = await aWindow(t);
  server.control.trouble("POST /v1/meetings", { cut: "before" });
  for (const [mic, isKept] of [
    [{ activeS: 0 }, false],
    [{ activeS: 4 }, true],
  ] as const) {
    const recording = store.start({ lang: "en" });
    recording.mic = mic;
    controller.askSignin("quota");
    await act("signin:dismiss");
    assert.deepEqual([store.cur === recording, told.includes("discard")], [isKept, true]);
    assert.equal(state().notice?.code, isKept ? undefined : "not_recorded");
  }
});

test("a save that fails because the person signed out meanwhile shows no notice on the sign-in screen", async (t) => {
  const { act, state, server } = await signedIn(t);
  server.control.trouble("PATCH /v1/me", { delayMs: 1500 });
  const late = act("profile:save", { interests: ["design"] });
  await act("signout");
  assert.equal((await late).ok, false);
  assert.deepEqual([state().view, state().notice], ["signin", null]);
});

async function signedIn(t: TestContext) {
  const window = await aWindow(t);
  await window.signIn();
  return window;
}

test("typing DELETE deletes the account, and the meetings on this computer stay", async (t) => {
  const { act, state, server, store, shows, signIn, account, client } = await signedIn(t);
  const { id } = await meeting(store);
  await act("account:delete:open");
  await act("account:delete:reason", { code: "privacy" });
  await act("account:delete:next");
  await act("account:delete", { confirm: "DELET" });
  assert.equal(state().settings.deleteAccount?.error, "Type DELETE to confirm.");

  const cut = server.control.trouble("POST /v1/me/delete", { cut: "before" });
  await act("account:delete", { confirm: " delete " });
  const { step, working, error } = state().settings.deleteAccount!;
  assert.deepEqual(
    [step, working, error],
    [
      "confirm",
      false,
      "The server's answer did not arrive. Your account may or may not have been deleted. Try again.",
    ],
  );
  assert.equal(state().signedIn, true);
  cut();

  await act("account:delete", { confirm: "حذف" });
  await shows("the sign-in", ({ view }) => view === "signin");
  assert.deepEqual([state().signin.reason, state().notice?.code], ["account", "account_deleted"]);
  assert.equal(state().settings.deleteAccount, null);
  assert.ok(store.load(id).summary);

  // Another person sees nothing of these meetings. Their owner does, also with a new account.
  for (const [email, isSeen] of [
    ["noor@quorvane.example", false],
    ["Sarah@quorvane.example", true],
  ] as const) {
    await signIn(email);
    await act("onboarding:finish", {});
    assert.equal(account.isShown(store.load(id)), isSeen);
    assert.equal(JSON.stringify(state().home).includes(store.load(id).title), isSeen, email);
    assert.deepEqual((await client.api.listMeetings()).items, []);
    if (!isSeen) await act("signout");
  }
  await store.regen(id, { isAsked: true });
  const isNew = ({ server }: MeetingRecord) => !server?.left && server?.status === "done";
  await until(() => isNew(store.load(id)), "the new minutes");
  assert.equal((await client.api.listMeetings()).items.length, 1);
});
