import assert from "node:assert/strict";
import { test } from "node:test";
import { meeting, workshop } from "./testing/a-meeting.ts";
import { aWindow } from "./testing/a-window.ts";

test("after a start without a connection, each screen says that only the connection is missing", async (t) => {
  const first = await aWindow(t, { hear: workshop });
  await first.signIn();
  await first.act("onboarding:finish", {});
  const { id: meetingId } = await meeting(first.store);
  first.account.stop();

  const { home, server } = first;
  const isBack = server.control.trouble("*", { cut: "before" });
  const { act, state, shows, store, client } = await aWindow(t, { home, server, offline: true });
  await shows("the account's own Home", ({ view, me }) => view === "home" && me !== null);
  await act("nav", { view: "meeting", id: meetingId });
  await act("recap:open", { meetingId });
  assert.equal(state().recap?.phase, "offline");

  store.start({ lang: "en" });
  await shows("the recording", ({ live }) => live?.off === true);
  assert.equal(state().live?.offReason, null, "no organisation keeps its text here");

  isBack();
  await shows("the account", () => client.getMe() !== null);
  await act("nav", { view: "live" });
  assert.equal(state().live?.offReason, null, "nor does any once the connection is back");
  await act("nav", { view: "meeting", id: meetingId });
  await act("recap:open", { meetingId });
  assert.equal(state().recap?.phase, "ready");
});

test("without a connection no guest is asked to sign in before a meeting can be recorded", async (t) => {
  const first = await aWindow(t);
  await first.act("onboarding:finish", {});
  const me = first.client.getMe()!;
  first.client.setMe({ ...me, user: { ...me.user, guestMeetingsLeft: 0 } });
  first.account.noteMe();
  await first.act("record:start");
  assert.equal(first.state().view, "signin");
  first.account.stop();

  const { home, server } = first;
  server.control.trouble("*", { cut: "before" });
  const { act, state, shows, store } = await aWindow(t, { home, server, offline: true });
  await shows("the guest's Home", ({ view, me }) => view === "home" && me !== null);
  await act("record:start");
  if (state().recordNotice) await act("notice:confirm");
  assert.equal(store.cur?.status, "recording");
});
