import assert from "node:assert/strict";
import { test } from "node:test";
import { settle } from "../../base/testing/moved-clock.ts";
import { LINKS } from "../../client/index.ts";
import type { PermsView } from "../../ui/index.ts";
import { aWindow } from "../testing/a-window.ts";

test("the settings keep what was chosen, and say what could not be kept", async (t) => {
  let isOn = true;
  const { act, state, server, client, told } = await aWindow(t, {
    analytics: { isOn: () => isOn, setOn: async (on) => void (isOn = on) },
    keepTone: (tone) => told.push(`tone ${tone}`),
  });
  await act("onboarding:finish", {});
  await act("nav", { view: "settings" });
  const settings = () => state().settings;
  assert.deepEqual([settings().devices.length, settings().writing.loaded], [1, true]);

  await act("tone:save", { tone: `  Short.\r\nNo jargon.${" ".repeat(2000)}` });
  assert.deepEqual([settings().writing.tone, settings().writing.saved], ["Short.\nNo jargon.", true]);
  const offline = server.control.trouble("PUT /v1/me/writing", { cut: "before" });
  await act("tone:reset");
  assert.equal(settings().writing.error, "The server could not be reached.");
  assert.deepEqual([settings().writing.tone, state().notice?.code], ["Short.\nNo jargon.", "network"]);
  offline();
  assert.deepEqual(
    told.filter((event) => event.startsWith("tone")),
    ["tone ", "tone Short.\nNo jargon."],
  );

  await act("settings:lang", { choice: "ar" });
  assert.deepEqual([state().lang?.ui, state().me?.user.locale], ["ar", "ar"]);
  await act("ai:set", { allow: false });
  assert.equal(settings().ai?.allowed, false);
  await settle();
  assert.equal((await client.api.getMe()).organisations[0]!.consent, false);
  await act("analytics:set", { on: "true" as never });
  assert.deepEqual(settings().analytics, { on: false });

  await act("open:link", { key: "privacy" });
  assert.equal(told.at(-1), `open ${LINKS.privacy}`);
  for (const key of ["toString", "https://elsewhere.example"])
    assert.equal((await act("open:link", { key: key as never })).ok, false);
  assert.equal(
    (await act("settings:server", { enabled: false })).ok,
    false,
    "a packaged copy needs the server",
  );
});

test("the permission rows are sent again only when they changed", async (t) => {
  let microphone: PermsView["microphone"] = "not-determined";
  const busy = { microphone: false, screen: false };
  const { act, state, states } = await aWindow(t, {
    permissions: {
      snapshot: () => ({ os: "mac", microphone, screen: "granted", screenRestart: false, busy }),
      status: () => microphone,
      request: async () => ({ microphone, explained: false }),
      requestKind: async () => ({ status: microphone, prompted: true, opened: false }),
    },
    restart: () => "busy",
  });
  await settle();
  const sent = states.length;
  await act("perm:poll");
  assert.equal(states.length, sent);
  microphone = "granted";
  await act("perm:poll");
  await act("perm:poll");
  assert.deepEqual([states.length, state().perms?.microphone], [sent + 1, "granted"]);
  await act("perm:restart");
  assert.equal(state().notice?.code, "restart_busy");
  assert.equal((await act("perm:request", { kind: "camera" as never })).ok, false);
});

test("a device that was signed out already leaves the list like any other", async (t) => {
  const { act, state, server, signIn } = await aWindow(t);
  await signIn();
  const other = await aWindow(t, { server });
  await other.signIn();
  await act("onboarding:finish", {});
  await act("nav", { view: "settings" });
  const devices = () => state().settings.devices;
  const { id: deviceId } = devices().find(({ current }) => !current)!;
  await other.act("signout");
  server.control.trouble("DELETE /v1/me/devices/:id", { status: 404, code: "not_found", times: 1 });
  assert.equal((await act("device:revoke", { deviceId })).ok, true);
  assert.deepEqual([devices().length, state().notice], [1, null]);
});
