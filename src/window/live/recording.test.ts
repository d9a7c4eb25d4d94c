import assert from "node:assert/strict";
import { test } from "node:test";
import { sound } from "../../meetings/testing/test-store.ts";
import { meeting as aMeeting, workshop } from "../testing/a-meeting.ts";
import { aWindow } from "../testing/a-window.ts";

test("a first recording waits for the notice, never for the server, and End can be taken back", async (t) => {
  const { act, state, server, store, told, shows, controller } = await aWindow(t);
  await act("onboarding:finish", {});
  await act("record:start");
  assert.deepEqual([state().recordNotice, state().view, store.cur], [{ mode: "first" }, "home", null]);
  await act("notice:close");
  await act("record:start");
  server.control.trouble("PATCH /v1/me", { delayMs: 3000 });
  const pressed = Date.now();
  await act("notice:confirm");
  assert.ok(Date.now() - pressed < 1000, "the line is slow, the meeting has begun");
  assert.deepEqual([state().recordNotice, state().view, state().live?.status], [null, "live", "recording"]);

  store.segment(0, sound(3), 0, false, 3);
  assert.deepEqual(await act("record:stop"), { ok: true, result: "ending" });
  assert.equal(state().live?.ending?.ms, 300);
  assert.deepEqual(await act("record:undoEnd"), { ok: true, result: true });
  assert.deepEqual(await act("record:undoEnd"), { ok: true, result: false });
  await new Promise((done) => setTimeout(done, 400));
  assert.deepEqual([store.cur?.status, state().live?.ending], ["recording", null]);

  await act("record:stop");
  await act("record:stop");
  await shows("the end", ({ live }) => live?.status !== "recording");
  assert.deepEqual(
    told.filter((event) => ["hold", "release", "stop"].includes(event)),
    ["hold", "release", "hold", "stop"],
  );

  // The tray ends the next recording while End could still be taken back.
  store.segment(1, null, 0, true, 3);
  await shows("the minutes' turn", ({ live }) => live === null);
  await act("record:start");
  await act("record:stop");
  store.discard(true);
  await shows("that it was over", () => told.includes("end-window-superseded"));
  assert.equal(told.filter((event) => event.startsWith("stop")).length, 1);

  await act("record:start");
  const slip = await act("record:stop", { now: true });
  assert.deepEqual(
    [slip, state().notice?.code, state().view],
    [{ ok: true, result: "too_short" }, "too_short", "home"],
  );
  // The tray starts the next recording.
  store.start({ lang: "en" });
  await shows("it", ({ live }) => live !== null);
  assert.equal(state().view, "live");
  await act("record:stop");
  const { cur } = store;
  controller.beforeQuit();
  assert.equal(store.load(cur!.id).lastSeg, true, "nobody is asked whether it was over");
});

test("a recording that begins doesn't take the screen from a person who types, and its minutes open when it ends", async (t) => {
  let isTyping = true;
  const { act, state, store, shows, signIn } = await aWindow(t, { hear: workshop, isTyping: () => isTyping });
  await signIn();
  assert.equal(state().view, "onboarding");
  store.start({ lang: "en" });
  await shows("the recording", ({ live }) => live !== null);
  assert.equal(state().view, "onboarding", "somebody tells their interests");
  await act("onboarding:finish", {});
  assert.equal(state().view, "home");
  store.discard(true);
  await shows("the end", ({ live }) => live === null);

  store.start({ lang: "en" });
  await shows("the next one", ({ live }) => live !== null);
  isTyping = false;
  await act("nav", { view: "home" });
  assert.equal(state().view, "home", "and has stopped since");
  await act("nav", { view: "live" });
  // An owner is being typed into a card.
  isTyping = true;
  store.segment(0, sound(3), 0, false, 3);
  store.segment(1, null, 0, true, 3);
  await shows("its minutes", ({ view, meeting }) => view === "meeting" && meeting?.justEnded === true);
});

test("a meeting's end leaves the settings on screen, and shows its minutes in a window that was closed on them", async (t) => {
  let isShown = true;
  const { act, state, store, shows, controller, signIn } = await aWindow(t, {
    hear: workshop,
    isShown: () => isShown,
  });
  // A guest's second meeting could bring up the sign-in.
  await signIn();
  await act("onboarding:finish", {});
  await act("nav", { view: "settings" });
  const meet = async () => {
    store.start({ lang: "en" });
    await shows("the recording", ({ activeMeeting }) => activeMeeting !== null);
    assert.equal(controller.isOccupied(), isShown);
    store.segment(0, sound(3), 0, true, 3);
    await shows("the end", ({ activeMeeting }) => activeMeeting === null);
  };
  await meet();
  assert.equal(state().view, "settings");
  isShown = false;
  await meet();
  await shows("its minutes", ({ view }) => view === "meeting");
});

test("a meeting that can't be ended goes on being heard, and its account stays", async (t) => {
  const { act, state, store, told, shows, controller, client } = await aWindow(t, { isStuck: true });
  await act("onboarding:finish", {});
  await act("notice:open");
  await act("notice:confirm");
  assert.equal(store.active(), false, "it was only read");
  await act("record:start");
  await act("notice:confirm");
  await act("record:stop");
  await shows("the failure", ({ notice }) => notice !== null);
  assert.deepEqual([told.includes("release"), store.cur?.status], [true, "recording"]);

  assert.deepEqual(await controller.handle("signout"), { ok: true, result: { asked: true } });
  assert.equal(state().signOutAsk, true);
  assert.deepEqual(await act("signout:end"), { ok: true, result: { signedOut: false } });
  assert.deepEqual([state().notice?.code, client.api.signedIn], ["signout_stopped", true]);
  await act("signout");
  store.discard(true);
  await shows("the end of the question", ({ signOutAsk }) => !signOutAsk);
  store.start({ lang: "en" });
  await shows("the next meeting", ({ live }) => live !== null);
  assert.equal(state().signOutAsk, false, "nobody asked about this one");
  store.discard(true);
  assert.deepEqual(await act("signout"), { ok: true, result: { signedOut: true } });
  await shows("the way back", ({ signin }) => signin.reason === "account");
});

test('"End and sign out" signs out once the meeting has its last words and its minutes', async (t) => {
  const { act, store, signIn, client, shows, state } = await aWindow(t);
  await signIn();
  await act("onboarding:finish", {});
  await act("record:start");
  await act("notice:confirm");
  const meeting = store.cur!;
  for (const piece of [0, 1, 2]) store.segment(piece, sound(3), piece * 3, false, piece * 3 + 3);
  await act("signout");
  const leaving = act("signout:end");
  await shows("its end", ({ live }) => live?.status === "transcribing");
  assert.deepEqual([client.api.signedIn, state().signOutAsk], [true, false]);
  store.segment(3, null, 9, true, 9);
  assert.deepEqual(await leaving, { ok: true, result: { signedOut: true } });
  assert.deepEqual([client.api.signedIn, meeting.status, meeting.error], [false, "done", ""]);
  assert.ok(meeting.summary, "its minutes");
});

test("a meeting that was cut off goes on, or ends, as the person chooses", async (t) => {
  const { act, state, store, shows } = await aWindow(t, { hear: workshop });
  await act("onboarding:finish", {});
  const meeting = store.start({ lang: "en" });
  const { id } = meeting;
  // What is so old is not finished unasked.
  meeting.startedAt -= 8 * 24 * 3600 * 1000;
  for (let i = 0; i < 4; i++) store.segment(i, sound(3), i * 3, false, i * 3 + 3);
  const cutOff = () => {
    Object.assign(meeting, { status: "interrupted" });
    store.cur = null;
    store.save(meeting);
  };

  cutOff();
  await shows("the offer", ({ activeMeeting }) => activeMeeting?.state === "recovered");
  assert.equal((await act("active:continue", { id })).ok, true);
  assert.deepEqual([state().view, state().notice, store.cur], ["live", null, meeting]);

  cutOff();
  assert.equal((await act("active:end", { id })).ok, true);
  assert.equal(state().notice, null);
  assert.deepEqual(await act("active:continue", { id }), { ok: false, error: "conflict" });
  await shows("the minutes' end", () => meeting.status === "done");
});

test("a meeting counts as shown on its own screen and on its minutes alone", async (t) => {
  const { act, state, store, controller } = await aWindow(t, { hear: workshop });
  await act("onboarding:finish", {});
  const earlier = await aMeeting(store);
  const { id } = store.start({ lang: "en" });
  const ways = [
    { view: "live", sees: id },
    { view: "home", sees: null },
    { view: "settings", sees: null },
    { view: "meeting", id: earlier.id, sees: earlier.id },
  ] as const;
  for (const { sees, ...way } of ways) {
    await act("nav", way);
    assert.deepEqual([state().view, controller.shownMeeting()], [way.view, sees]);
  }
});
