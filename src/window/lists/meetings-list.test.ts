import assert from "node:assert/strict";
import { existsSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { until } from "../../base/testing/until.ts";
import { meeting, recordedElsewhere } from "../testing/a-meeting.ts";
import { aWindow } from "../testing/a-window.ts";

test("the list of all meetings comes in pages, opens series, jumps to a month and shows one person's meetings", async (t) => {
  let toldAt = 0;
  const { act, state, signIn, client, server } = await aWindow(t, {
    onAccountChange() {
      toldAt = Date.now();
    },
  });
  await signIn();
  await act("onboarding:finish", {});
  const day = (month: number, n: number) => new Date(Date.UTC(2026, month - 1, 1 + n, 12)).toISOString();
  for (let n = 0; n < 28; n++)
    await recordedElsewhere(client, { title: `Talk ${n}`, startedAt: day(5, n), attendees: ["Omar"] });
  for (let n = 0; n < 5; n++) await recordedElsewhere(client, { title: `Walk ${n}`, startedAt: day(3, n) });
  for (let n = 0; n < 3; n++) await recordedElsewhere(client, { title: "Weekly", startedAt: day(2, n * 7) });
  // News of the account reads the first page anew.
  await until(() => toldAt > 0 && Date.now() - toldAt > 1000, "the end of the news");

  await act("meetings:open");
  const list = () => state().meetings!;
  const counts = () => [list().items.length, list().total, list().totalRows, list().more];
  assert.deepEqual(counts(), [30, 36, 34, true]);
  assert.deepEqual(list().facets.months[0], { month: "2026-05", count: 28 });
  await act("meetings:more");
  assert.deepEqual(counts(), [34, 36, 34, false]);

  const seriesId = list().items.at(-1)!.series!.id;
  const series = () => list().expanded[seriesId]!;
  await act("meetings:expand", { seriesId });
  assert.deepEqual([series().open, series().status, series().items.length], [true, "ready", 3]);
  const isBack = server.control.trouble("GET /v1/meetings", { status: 500 });
  await act("meetings:expand", { seriesId });
  assert.deepEqual([series().open, state().notice], [false, null], "closing asks nobody");

  await act("meetings:jump", { month: "2026-03" });
  assert.deepEqual([list().stale || list().status, list().anchor], ["error", "2026-03"]);
  isBack();
  await act("meetings:open", { retry: true });
  assert.deepEqual([list().items[0]?.title, list().items.length, list().anchor], ["Walk 4", 6, "2026-03"]);
  assert.equal(list().facets.months.length, 3, "the index still knows the later months");
  assert.equal((await act("meetings:jump", { month: "2026-3" })).ok, false);

  await act("meetings:filter", { person: "Omar" });
  assert.deepEqual([list().total, list().anchor, list().facets.people[0]?.name], [28, null, "Omar"]);
  // A page that is on its way when the filter changes belongs to the former list.
  await act("meetings:latest");
  await act("meetings:filter", { person: null });
  const late = act("meetings:more");
  await Promise.all([late, act("meetings:filter", { range: "7d" })]);
  assert.deepEqual([list().items, list().filters.range], [[], "7d"]);
});

test("a list that was read to its end stays whole when meetings come and go", async (t) => {
  const { act, state, signIn, client } = await aWindow(t);
  await signIn();
  await act("onboarding:finish", {});
  const talk = (n: number) => ({
    title: `Talk ${n}`,
    startedAt: new Date(Date.UTC(2026, 0, n)).toISOString(),
  });
  const ids: string[] = [];
  for (let n = 1; n <= 35; n++) ids.push(await recordedElsewhere(client, talk(n)));
  await act("meetings:open");
  await act("meetings:more");
  const shown = () => {
    const { items, totalRows } = state().meetings!;
    return `${items.length} of ${totalRows}, to ${items.at(-1)!.title}`;
  };
  assert.equal(shown(), "35 of 35, to Talk 1");
  await recordedElsewhere(client, talk(36));
  await until(() => shown() === "36 of 36, to Talk 1", "a new meeting");
  await client.api.deleteMeeting(ids[0]!);
  await until(() => shown() === "35 of 35, to Talk 2", "a deletion at the other end, on another device");
  await act("meeting:delete", { meetingId: ids[20]! });
  await until(() => shown() === "34 of 34, to Talk 2", "a deletion here");
});

test("a deleted meeting is gone everywhere, and stays everywhere when the server can't be reached", async (t) => {
  const { home, act, state, signIn, store, client, server } = await aWindow(t, {
    trash: async (folder) => rmSync(folder, { recursive: true }),
  });
  await signIn();
  await act("onboarding:finish", {});
  const kept = await meeting(store);
  const sid = kept.server!.id!;
  const remote = await recordedElsewhere(client, {
    title: "Budget",
    startedAt: new Date().toISOString(),
  });
  const titles = () => state().meetings!.items.map(({ title }) => title);
  // Two saved lists name the meetings.
  await act("meetings:open");
  await act("meetings:filter", { range: "year" });
  assert.equal(titles().length, 2);
  const saved = () => readFileSync(join(home, "server-meetings-cache.json"), "utf8");
  assert.equal(saved().split(remote).length, 3);

  const online = server.control.trouble("*", { cut: "before" });
  assert.deepEqual(await act("meeting:delete", { meetingId: sid }), { ok: true, result: { ok: false } });
  assert.equal(state().notice?.code, "meeting_not_deleted");
  assert.deepEqual([titles().length, store.load(kept.id).id], [2, kept.id]);
  online();

  // The line is slow, and the person tries again.
  server.control.trouble("DELETE /v1/meetings/:id", { delayMs: 200, times: 1 });
  const presses = [act("meeting:delete", { meetingId: sid }), act("meeting:delete", { meetingId: kept.id })];
  for (const press of presses) assert.deepEqual(await press, { ok: true, result: { ok: true } });
  await act("meeting:delete", { meetingId: remote });
  assert.deepEqual([state().notice?.code, titles(), state().home.recent], ["meeting_deleted", [], []]);
  assert.throws(() => store.load(kept.id));
  assert.ok(!saved().includes(remote) && !saved().includes(sid), "no saved list names them");
  for (const id of [sid, remote]) await assert.rejects(client.api.getMeeting(id), { code: "not_found" });

  const running = store.start({ lang: "en" });
  assert.equal((await act("meeting:delete", { meetingId: running.id })).ok, false);
  store.discard(true);
});

test("without a connection the list opens from its saved copy, and says so", async (t) => {
  const first = await aWindow(t);
  await first.signIn();
  await first.act("onboarding:finish", {});
  await recordedElsewhere(first.client, { title: "Budget", startedAt: "2026-03-01T09:00:00.000Z" });
  await first.act("meetings:open");
  first.account.stop();

  const { home, server } = first;
  const next = await aWindow(t, { home, server });
  const online = server.control.trouble("GET /v1/meetings", { cut: "before" });
  await next.act("meetings:open");
  const list = () => next.state().meetings!;
  assert.deepEqual([list().items[0]?.title, list().status, list().stale], ["Budget", "ready", true]);
  await next.act("meetings:filter", { forMe: true });
  assert.deepEqual([list().items, list().status], [[], "error"]);
  online();
  await next.act("meetings:open", { retry: true, filters: {} });
  assert.deepEqual([list().items.length, list().stale], [1, false]);
  await next.act("signout");
  await until(() => !next.state().signedIn, "the end of the session");
  assert.throws(
    () => readFileSync(join(home, "server-meetings-cache.json")),
    "the next person finds nothing",
  );
});

test("a deletion that an open file prevents says so, and can be tried again", async (t) => {
  let isOpen = true;
  const { act, state, signIn, store, client } = await aWindow(t, {
    trash: async (folder) => {
      if (isOpen) throw new Error("in use");
      rmSync(folder, { recursive: true });
    },
  });
  await signIn();
  await act("onboarding:finish", {});
  const { id, server } = await meeting(store);
  await act("meeting:delete", { meetingId: id });
  assert.match(state().notice!.text, /Close its files in other programs/);
  isOpen = false;
  await act("meeting:delete", { meetingId: server!.id! });
  assert.equal(state().notice?.code, "meeting_deleted");
  assert.ok(!existsSync(store.dir(id)));
  await assert.rejects(client.api.getMeeting(server!.id!), { code: "not_found" });
});
