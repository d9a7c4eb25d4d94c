/*
 * Checks that a slow server neither holds up what a press shows nor moves the person away from a
 * later choice. In both tests one window records meetings and a second one, signed in to the same
 * account, opens them. The list request fails there with 503, so the meetings aren't copied and
 * have to be fetched when they are opened. The first test measures time, the second puts answers
 * in the wrong order.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { startServer } from "../../dev/server/start-server.ts";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { until } from "../base/testing/until.ts";
import type { UiState } from "../ui/index.ts";
import { meeting, workshop } from "./testing/a-meeting.ts";
import { aWindow } from "./testing/a-window.ts";

const SLOW_MS = 2000;

test("what the person presses shows long before a slow server has answered", async (t) => {
  const server = await startServer({
    folder: tempFolder(t),
    companies: [{ slug: "quorvan", name: "Quorvan", cloudPolicy: "yes" }],
  });
  t.after(server.stop);
  const office = await aWindow(t, { server, hear: workshop });
  await office.signIn();
  const { server: link } = await meeting(office.store);
  const id = link!.id!;
  const { act, state, states, signIn, controller, account } = await aWindow(t, { server });
  // Nothing is copied to this computer.
  const isBack = server.control.trouble("GET /v1/meetings", { status: 503 });
  await signIn();
  await act("onboarding:finish", {});
  const organisations = state().me!.organisations;
  const [company, personal] = (["company", "personal"] as const).map(
    (kind) => organisations.find((org) => org.kind === kind)!.id,
  );

  // Handles an action while every request takes `SLOW_MS`, and requires the state to satisfy
  // `holds` before that time is over. The action isn't awaited until then, because it may well
  // last as long as the server does.
  async function press(name: string, payload: object, holds: (state: UiState) => unknown): Promise<void> {
    const end = server.control.trouble("*", { delayMs: SLOW_MS });
    const pressed = Date.now();
    const done = controller.handle(name, payload);
    await until(() => Boolean(holds(state())), name);
    assert.ok(Date.now() - pressed < SLOW_MS, `${name} ${JSON.stringify(payload)} waits for the server`);
    end();
    // Waits for the action to end, so that its late answer can't change the state during the next
    // press.
    await done;
  }

  // A state that comes by itself would show a press, too.
  account.stop();
  // Waits until 700 ms have passed without a new state: the body notes the length, the pause
  // follows, and the condition then compares the two.
  for (let count = 0; count !== states.length; await sleep(700)) count = states.length;
  await press("nav", { view: "settings" }, ({ view }) => view === "settings");
  await act("nav", { view: "meeting", id });
  const isTicked = ({ meeting }: UiState) => meeting?.actionItems.find(({ index }) => index === 0)?.done;
  await press("todo", { index: 0, on: true }, isTicked);
  isBack();
  const isListed = (id: string) => (state: UiState) => state.meetings?.filters.orgId === id;
  await press("meetings:filter", { orgId: company }, isListed(company!));
  await press("org:view", { orgId: personal }, isListed(personal!));
});

test("of several screens that a person opens in a row the last one stays, however late the others are answered", async (t) => {
  const office = await aWindow(t, { hear: workshop });
  await office.signIn();
  const [first, second] = [await meeting(office.store), await meeting(office.store)];
  const { server } = office;
  const { act, state, signIn } = await aWindow(t, { server });
  // Nothing is copied to this computer.
  server.control.trouble("GET /v1/meetings", { status: 503 });
  await signIn();
  await act("onboarding:finish", {});

  const open = { view: "meeting", id: first.server!.id! } as const;
  const elsewhere = { view: "meeting", id: second.server!.id! } as const;
  const ways = [
    { late: () => act("nav", open), next: () => act("nav", elsewhere), view: "meeting", id: elsewhere.id },
    { late: () => act("nav", open), next: () => act("nav", { view: "settings" }), view: "settings" },
    {
      late: () => act("decision:open", { meetingId: open.id }),
      next: () => act("nav", { view: "home" }),
      view: "home",
    },
    {
      late: () => act("follow:open", { meetingId: open.id, any: true }),
      next: () => act("nav", { view: "meetings" }),
      view: "meetings",
    },
  ];
  for (const { late, next, view, id } of ways) {
    // Only the first request for a meeting is delayed, which is the one from `late`; `next` gets
    // its own answer at once.
    server.control.trouble("GET /v1/meetings/:id", { delayMs: 500, times: 1 });
    const answered = late();
    await next();
    // The late answer has to be in before the check, or the test would pass without having tried
    // it.
    await answered;
    assert.deepEqual([state().view, state().meeting?.id, state().notice], [view, id, null]);
  }

  // Who presses again gets there with the first answer.
  for (const delayMs of [300, 1500]) server.control.trouble("GET /v1/meetings/:id", { delayMs, times: 1 });
  // The first request takes 300 ms and the second 1500 ms, so the meeting has to be open while the
  // second is still waiting.
  const presses = [act("nav", open), act("nav", open)];
  await presses[0];
  assert.equal(state().meeting?.id, open.id);
  await presses[1];
});
