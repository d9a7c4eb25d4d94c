import assert from "node:assert/strict";
import { test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { aMeeting } from "../record/testing/a-meeting.ts";
import { tr } from "../words/arabic.ts";
import { NOTICE, UNKNOWN_FAILURE } from "./notices.ts";
import { aWindow } from "./testing/a-window.ts";

test("what the window doesn't know is refused, and every action ends with one state", async (t) => {
  const { controller, state, states } = await aWindow(t);
  const before = states.length;
  assert.deepEqual(await controller.handle("toString"), { ok: false, error: "unknown_action" });
  assert.equal(states.length, before + 1);
  assert.deepEqual(state().notice, { kind: "error", code: "bad_request", text: "Unknown action." });

  await controller.handle("nav", { view: "settings" });
  assert.deepEqual([state().view, state().notice], ["onboarding", null]);
});

test("a burst of changes in the store draws the window once, a moment after the first", async (t) => {
  const { store, states } = await aWindow(t);
  // What the start itself still brings.
  for (let seen = -1; seen !== states.length; await sleep(700)) seen = states.length;
  const before = states.length;
  for (let n = 0; n < 10; n++) store.emit("update", aMeeting());
  assert.equal(states.length, before);
  await sleep(300);
  assert.equal(states.length, before + 1);
});

test("the banner has Arabic words for every failure", () => {
  for (const text of [...Object.values(NOTICE), UNKNOWN_FAILURE]) assert.notEqual(tr(text, "ar"), text);
});
