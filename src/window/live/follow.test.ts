import assert from "node:assert/strict";
import { test } from "node:test";
import { ApiError } from "../../client/index.ts";
import { sound } from "../../meetings/testing/test-store.ts";
import { aWindow } from "../testing/a-window.ts";

test("a device shows another one's recording, its pause and its end, until it records itself", async (t) => {
  const office = await aWindow(t);
  await office.signIn();
  const home = await aWindow(t, { server: office.server });
  await home.signIn();
  await home.act("onboarding:finish", {});

  const meeting = office.store.start({ lang: "en" });
  office.store.segment(0, sound(3), 0, false, 3);
  await office.shows("the meeting on the server", () => meeting.server?.id !== undefined);
  const meetingId = meeting.server!.id!;
  await home.shows("by itself what the other device records", (state) => state.home?.liveNow.length === 1);
  assert.equal(
    (await home.act("follow:open", { meetingId: "4f4c9d4a-0000-4000-8000-000000000000", any: true })).ok,
    false,
  );
  assert.deepEqual(await home.act("follow:open", { meetingId, any: true }), { ok: true });
  const follower = () => {
    const { live } = home.state();
    return live && "follower" in live ? live.follower : undefined;
  };
  assert.deepEqual([home.state().view, follower()?.platform, follower()?.ticking], ["live", "macos", true]);

  meeting.paused = { reason: "manual", since: Date.now(), at: 3, keep: true };
  office.store.remote!.onPaused!(meeting, true);
  await home.shows("the pause", () => follower()?.paused === true);
  assert.equal(follower()?.ticking, false);
  assert.deepEqual(await home.act("silence:end"), { ok: true, result: false });

  // Whoever records is not a follower any more.
  await home.act("record:start");
  await home.act("notice:confirm");
  assert.deepEqual([follower(), home.state().live?.meetingId], [undefined, home.store.cur!.id]);
  await home.act("follow:open", { meetingId, any: true });
  assert.deepEqual([follower(), home.state().live?.meetingId], [undefined, home.store.cur!.id]);
  home.store.discard(true);
  await home.shows("Home", ({ live }) => live === null);

  await home.act("follow:open", { meetingId, any: true });
  assert.ok(follower());
  delete meeting.paused;
  office.store.segment(1, sound(3), 3, true, 6);
  await home.shows("the end", () => follower()?.ended !== false);
});

test("the account's event stream goes on from where the server refused it, and a new account's begins anew", async (t) => {
  const { client, signIn, act, shows } = await aWindow(t);
  const from: (string | undefined)[] = [];
  let refuse = () => {};
  client.events.watchUser = ({ lastEventId, onGiveUp }) => {
    from.push(lastEventId);
    refuse = () => onGiveUp?.(new ApiError("forbidden"));
    return { stop() {}, done: Promise.resolve(), connected: true, gaveUp: false, lastEventId: "7" };
  };
  await signIn();
  from.length = 0;
  refuse();
  await act("nav", { view: "home" });
  await shows("the next watch", () => from.length === 1);
  refuse();
  await signIn("omar@quorvane.example", "Omar Nasser");
  await shows("the watch of the next account", () => from.length === 2);
  assert.deepEqual(from, ["7", ""]);
});
