import assert from "node:assert/strict";
import { test } from "node:test";
import { movedClock } from "../../src/base/testing/moved-clock.ts";
import { tempFolder } from "../../src/base/testing/temp-folder.ts";
import { startServer } from "./start-server.ts";
import { computer, newMeeting } from "./testing/computer.ts";

test("catching up brings each change once, the oldest first, with what was deleted", async (t) => {
  const clock = movedClock();
  const server = await startServer({ folder: tempFolder(t), clock });
  t.after(server.stop);
  const { api, signIn } = computer(server);
  await signIn("sarah@quorvane.example");
  const ids: string[] = [];
  for (let i = 0; i < 5; i++) {
    await clock.advance(1000);
    ids.push((await api.createMeeting(newMeeting())).id);
  }
  const since = (await api.changedMeetings({})).serverTime!;
  await clock.advance(1000);
  await api.deleteMeeting(ids[3]!);
  await api.updateMeeting(ids[1]!, { title: "Budget" });

  const { items: rows, nextCursor } = await api.changedMeetings({ updatedSince: since });
  assert.equal(nextCursor, null);
  assert.deepEqual(new Set(rows.map(({ id }) => id)), new Set([ids[4], ids[3], ids[1]]));
  assert.equal(rows[0]!.id, ids[4]);
  assert.ok(rows.find(({ id }) => id === ids[3])!.isDeleted);
});

test("the list shows a series as one row, and counts months and people", async (t) => {
  const server = await startServer({ folder: tempFolder(t) });
  t.after(server.stop);
  const { api, signIn } = computer(server);
  await signIn("sarah@quorvane.example");
  const attendees = [{ name: "Omar", email: null }];
  for (const day of ["2026-10-06", "2026-10-13", "2026-11-03"])
    await api.createMeeting(
      newMeeting({ startedAt: `${day}T09:00:00.000Z`, context: { calendarTitle: "Weekly", attendees } }),
    );
  await api.createMeeting(newMeeting({ title: "Budget", startedAt: "2026-10-31T23:30:00.000Z" }));
  const list = await api.listMeetings({
    group: "series",
    facets: ["months", "people"],
    timezone: "Asia/Dubai",
  });
  assert.deepEqual(
    list.items.map(({ title, series }) => [title, series?.count]),
    [
      ["Meeting 9:00", 3],
      ["Budget", undefined],
    ],
  );
  const { months, people } = list;
  assert.deepEqual(
    { months, people },
    {
      months: [
        { month: "2026-11", count: 2 },
        { month: "2026-10", count: 2 },
      ],
      people: [{ name: "Omar", count: 3 }],
    },
  );
  const { items } = await api.listMeetings({ series: list.items[0]!.series!.id, to: "2026-11-01T00:00:00Z" });
  assert.equal(items.length, 2);
  assert.equal((await api.searchMeetings({ query: "budg" }))[0]?.title, "Budget");
});
