import assert from "node:assert/strict";
import { test } from "node:test";
import { meeting, workshop } from "./testing/a-meeting.ts";
import { aWindow } from "./testing/a-window.ts";

test("after a start without a connection, what is missing is put down to the connection alone", async (t) => {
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
