import assert from "node:assert/strict";
import { test } from "node:test";
import { tempFolder } from "../../src/base/testing/temp-folder.ts";
import { startServer } from "./start-server.ts";
import { computer, newMeeting } from "./testing/computer.ts";

test("a guest who signs in keeps the meeting, as the same user or as one who was there before", async (t) => {
  const server = await startServer({ folder: tempFolder(t) });
  t.after(server.stop);
  const outcomes = [];
  for (const _ of ["a new account", "an account that exists"]) {
    const { api, signIn } = computer(server);
    const guest = await api.guest();
    const { id } = await api.createMeeting(newMeeting());
    await assert.rejects(api.createMeeting(newMeeting()), { code: "signin_required" });
    const { me, moved } = await signIn("sarah@quorvane.example");
    const { items } = await api.listMeetings();
    outcomes.push({
      moved,
      sameUser: me?.user.id === guest?.user.id,
      kept: items.some((row) => row.id === id),
    });
    await assert.rejects(api.guest(), { code: "signin_required" });
  }
  assert.deepEqual(outcomes, [
    { moved: 1, sameUser: true, kept: true },
    { moved: 1, sameUser: false, kept: true },
  ]);
});

test("the tasks that a guest's meeting gave Sarah are hers once she has signed in", async (t) => {
  const server = await startServer({ folder: tempFolder(t) });
  t.after(server.stop);
  const { api, signIn } = computer(server);
  await api.guest();
  const { id } = await api.createMeeting(newMeeting());
  const text =
    "Let us begin with the new website. Sarah will write the report by Friday. Omar will call the bank.";
  await api.putSegment(id, 0, { t0: 0, dur: 9, lines: [{ t: 0, text }] });
  const { rev } = await api.endMeeting(id, { elapsed: 60, lastSeq: 0, lang: "en" });
  await api.getMeeting(id, { waitS: 5, rev });
  await signIn("sarah@quorvane.example");
  const { items } = await api.listCommitments();
  assert.deepEqual(
    items.map(({ ownerName, text }) => [ownerName, text]),
    [["Sarah", "Write the report"]],
  );
});

test("a guest whose only recording never began brings no meeting along", async (t) => {
  const server = await startServer({ folder: tempFolder(t) });
  t.after(server.stop);
  const { api, signIn } = computer(server);
  await api.guest();
  const { id } = await api.createMeeting(newMeeting());
  await api.deleteMeeting(id);
  const { moved } = await signIn("sarah@quorvane.example");
  assert.equal(moved, 0);
});

test("Apple's browser comes back with a code that works once, or with what went wrong", async (t) => {
  const server = await startServer({ folder: tempFolder(t) });
  t.after(server.stop);
  const { api, browser } = computer(server);
  const { code } = await browser.apple({ baseUrl: server.url });
  assert.deepEqual((await api.exchange({ code })).me?.user.providers, ["apple"]);
  await assert.rejects(api.exchange({ code }), { status: 401 });
  server.control.signInAs({ error: "unavailable" });
  await assert.rejects(browser.apple({ baseUrl: server.url }), { code: "provider_unavailable" });
});

test("a client that lost the answer to a refresh may ask again; one that has signed out may not", async (t) => {
  const folder = tempFolder(t);
  const server = await startServer({ folder });
  t.after(server.stop);
  const { api, signIn, tokens } = computer(server);
  await signIn("sarah@quorvane.example");
  server.control.expireTokens();
  server.control.trouble("POST /v1/auth/refresh", { cut: "after", times: 1 });
  await assert.rejects(api.getMe(), { code: "network" });
  assert.equal((await api.getMe()).user.email, "sarah@quorvane.example");

  const left = tokens.get()!;
  await api.logout();
  tokens.set(left);
  await assert.rejects(api.getMe(), { status: 401 });
  assert.equal(tokens.get(), null);
});
