import assert from "node:assert/strict";
import { test } from "node:test";
import { meeting, workshop } from "../testing/a-meeting.ts";
import { aWindow } from "../testing/a-window.ts";

test("after a sign-out the next person sees nothing that the one before has opened, searched or written", async (t) => {
  const window = await aWindow(t, { hear: workshop });
  const { act, state, states, signIn } = window;
  await signIn();
  await act("onboarding:finish", {});
  const record = await meeting(window.store);
  const { server, title } = record;
  const meetingId = server!.id!;
  await act("search", { query: "press release" });
  await act("tone:save", { tone: "Short and warm" });
  await act("nav", { view: "settings" });
  await act("meetings:open");
  await act("meetings:filter", { person: "Omar" });
  await act("nav", { view: "meeting", id: meetingId });
  await act("recap:open", { meetingId });
  await act("share:open", { meetingId });
  await act("share:query", { q: "layla@quorvane.example" });
  await act("commit:add", { text: "Renew the passport" });
  await act("account:delete:open");
  const planted = ["Sarah", title, meetingId, "press release", "Short and warm", "layla", "passport", "Omar"];
  const before = JSON.stringify(states);
  for (const text of planted) assert.ok(before.includes(text), `the window showed ${text}`);

  const from = states.length;
  await act("signout");
  assert.equal(state().signedIn, false);
  await signIn("noor@quorvane.example", "Noor Saleh");
  for (const view of ["home", "settings", "meetings"] as const) await act("nav", { view });
  assert.equal(state().me?.user.displayName, "Noor Saleh");
  const after = JSON.stringify(states.slice(from + 1));
  assert.deepEqual(
    planted.filter((text) => after.includes(text)),
    [],
  );

  // A notification of the first person's meeting may still stand on the desktop.
  await act("onboarding:finish", {});
  await act("nav", { view: "meeting", id: record.id });
  assert.deepEqual([state().meeting?.canShare, state().meeting?.canRecap], [false, false]);
});
