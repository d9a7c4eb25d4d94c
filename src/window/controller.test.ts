import assert from "node:assert/strict";
import { test } from "node:test";
import { aWindow } from "./testing/a-window.ts";

test("an action that nobody knows is refused, and every action ends with one state", async (t) => {
  const { controller, state, states } = await aWindow(t);
  const before = states.length;
  assert.deepEqual(await controller.handle("toString"), { ok: false, error: "unknown_action" });
  assert.equal(states.length, before + 1);
  assert.deepEqual(state().notice, { kind: "error", code: "bad_request", text: "Unknown action." });

  await controller.handle("nav", { view: "settings" });
  assert.deepEqual([state().view, state().notice], ["onboarding", null]);
});
