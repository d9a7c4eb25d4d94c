import assert from "node:assert/strict";
import { mkdirSync, rmSync } from "node:fs";
import { test } from "node:test";
import { startServer } from "../../../dev/server/start-server.ts";
import { tempFolder } from "../../base/testing/temp-folder.ts";
import { until } from "../../base/testing/until.ts";
import { sound } from "../../meetings/testing/test-store.ts";
import { type MeetingRecord, unsortedContext } from "../../record/index.ts";
import { aMeeting } from "../../record/testing/a-meeting.ts";
import { wordsOf } from "../../ui/testing/controls.ts";
import { homeHtml } from "../../ui/views/home.ts";
import { meetingsHtml } from "../../ui/views/meetings.ts";
import { meeting, recordedElsewhere } from "../testing/a-meeting.ts";
import { aWindow } from "../testing/a-window.ts";

type Window = Awaited<ReturnType<typeof aWindow>>;

async function record({ store }: Window, title: string, org: string): Promise<MeetingRecord> {
  const context = { ...unsortedContext(), org, state: "filed", resolvedBy: "user" } as const;
  const meeting = store.start({ lang: "en", context });
  for (let i = 0; i < 3; i++) store.segment(i, sound(1), i, i === 2, i + 1);
  store.tick(3);
  await until(() => meeting.status === "done", "the end");
  store.rename(meeting.id, title);
  return meeting;
}

/** How often Home and the list of all meetings name a meeting, which can then be read there in either language. */
async function shown({ act, state }: Window, title: string): Promise<[home: number, list: number]> {
  const count = (rows: readonly { title: string }[]) => rows.filter((row) => row.title === title).length;
  await act("nav", { view: "home" });
  const home = state();
  await act("meetings:open");
  const counts: [number, number] = [count(home.home.recent), count(state().meetings!.items)];
  for (const lang of ["en", "ar"] as const) {
    const pages = [homeHtml(home, { lang, pick: "meetings" }), meetingsHtml(state(), { lang })];
    assert.deepEqual(
      pages.map((page) => wordsOf(page).includes(title)),
      counts.map((n) => n > 0),
    );
  }
  return counts;
}

test("meetings that only this computer has stand in Home and in the list, each once, also after a restart", async (t) => {
  const companies = [{ slug: "orrin", name: "Orrin", cloudPolicy: "no" }] as const;
  const server = await startServer({ folder: tempFolder(t), companies: [...companies] });
  t.after(server.stop);
  const first = await aWindow(t, { server });
  await first.signIn();
  await first.act("onboarding:finish", {});
  const { id } = await record(first, "Kept plan", "orrin");
  assert.deepEqual(await shown(first, "Kept plan"), [1, 1]);

  const endTrouble = server.control.trouble("*", { cut: "before" });
  const meeting = await record(first, "Budget of the tunnel", "personal");
  assert.equal(meeting.server?.id, undefined);
  assert.deepEqual(await shown(first, "Budget of the tunnel"), [1, 1]);
  endTrouble();
  await first.act("regen", { id: meeting.id });
  await until(() => meeting.summary !== null, "the minutes");
  assert.deepEqual(await shown(first, "Budget of the tunnel"), [1, 1]);
  first.account.stop();

  const next = await aWindow(t, {
    home: first.home,
    server,
    trash: async (folder) => rmSync(folder, { recursive: true }),
  });
  await next.shows("Home", ({ home }) => home.recent.length === 2);
  for (const title of ["Kept plan", "Budget of the tunnel"])
    assert.deepEqual(await shown(next, title), [1, 1], title);
  const [row] = next.state().meetings!.items.filter(({ title }) => title === "Kept plan");
  await next.act("nav", { view: "meeting", id: row!.id });
  assert.deepEqual([next.state().view, next.state().meeting?.pending], ["meeting", "local"]);

  // Another person at this computer doesn't see the meeting.
  await next.act("signout");
  await next.signIn("omar@quorvane.example", "Omar Aziz");
  await next.act("onboarding:finish", {});
  assert.deepEqual(await shown(next, "Kept plan"), [0, 0]);
  await next.act("signout");
  await next.signIn();
  assert.deepEqual(await shown(next, "Kept plan"), [1, 1]);
  assert.deepEqual(await next.act("meeting:delete", { meetingId: id }), { ok: true, result: { ok: true } });
  assert.deepEqual(await shown(next, "Kept plan"), [0, 0]);
});

test("this computer's own meetings stand by their date among the account's, a page of them at a time", async (t) => {
  const window = await aWindow(t);
  const { act, state, store, client, signIn } = window;
  await signIn();
  await act("onboarding:finish", {});
  await until(() => window.cfg.server?.backfilledFor !== undefined, "what earlier meetings are due");
  const day = (n: number) => Date.UTC(2026, 0, 1 + n);
  for (let n = 0; n < 70; n++) {
    const meeting = aMeeting({ id: `local-${n}`, title: `Local ${n}`, startedAt: day(2 * n) });
    mkdirSync(store.dir(meeting.id));
    store.save(meeting);
  }
  for (const n of [5, 101, 135])
    await recordedElsewhere(client, { title: `Theirs ${n}`, startedAt: new Date(day(n)).toISOString() });

  const titles = () => state().meetings!.items.map(({ title }) => title);
  await act("meetings:open");
  assert.deepEqual([titles().length, state().meetings?.more, state().meetings?.total], [32, true, 73]);
  assert.deepEqual(titles().slice(0, 4), ["Local 69", "Local 68", "Theirs 135", "Local 67"]);
  await act("meetings:more");
  assert.deepEqual([titles().length, titles()[20]], [62, "Theirs 101"]);
  await act("meetings:more");
  assert.deepEqual([titles().length, state().meetings?.more, titles().at(-4)], [73, false, "Theirs 5"]);
  await act("meetings:filter", { person: "Omar" });
  assert.deepEqual(titles(), [], "who took part only the server knows");
});

test("a meeting that was deleted on another device doesn't come back without a connection", async (t) => {
  const server = await startServer({ folder: tempFolder(t) });
  t.after(server.stop);
  const office = await aWindow(t, { server });
  await office.signIn();
  await office.act("onboarding:finish", {});
  const { id, server: link } = await record(office, "Old plan", "personal");
  const laptop = await aWindow(t, { server });
  await laptop.signIn();
  await until(() => laptop.store.list().some(({ title }) => title === "Old plan"), "the copy");
  await laptop.shows("it on Home", ({ home }) => home.total === 1);

  await office.act("meeting:delete", { meetingId: link?.id ?? id });
  await laptop.shows("an empty Home", ({ home }) => home.total === 0);
  await laptop.client.bridge.pull();
  assert.deepEqual(laptop.store.list().filter(laptop.account.isShown), [], "the tray's");
  laptop.account.stop();
  server.control.trouble("*", { cut: "before" });
  const next = await aWindow(t, { server, home: laptop.home, offline: true });
  await next.shows("the account", ({ me }) => me !== null);
  assert.deepEqual(await shown(next, "Old plan"), [0, 0]);
});

test("a meeting that another device deleted leaves its recording here, which can be seen and deleted", async (t) => {
  const desktop = await aWindow(t, { trash: async (folder) => rmSync(folder, { recursive: true }) });
  await desktop.signIn();
  await desktop.act("onboarding:finish", {});
  const { id, server } = await meeting(desktop.store);
  desktop.store.rename(id, "Talk with the bank");
  const { account, store, client } = desktop;
  await client.api.deleteMeeting(server!.id!);
  await until(() => store.load(id).server?.status === "deleted", "the news of the deletion");
  assert.deepEqual(await shown(desktop, "Talk with the bank"), [1, 1]);

  const row = desktop.state().meetings!.items.find(({ title }) => title === "Talk with the bank")!;
  await desktop.act("nav", { view: "meeting", id: row.id });
  assert.deepEqual([desktop.state().view, desktop.state().meeting?.title], ["meeting", "Talk with the bank"]);
  assert.deepEqual(await desktop.act("meeting:delete", { meetingId: row.id }), {
    ok: true,
    result: { ok: true },
  });
  assert.deepEqual([store.isDeleted(id), await shown(desktop, "Talk with the bank")], [true, [0, 0]]);
  account.stop();
});
