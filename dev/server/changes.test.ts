import assert from "node:assert/strict";
import { test } from "node:test";
import { systemClock } from "../../src/base/clock.ts";
import { tempFolder } from "../../src/base/testing/temp-folder.ts";
import { until } from "../../src/base/testing/until.ts";
import { createEvents } from "../../src/client/streams/events.ts";
import { startServer } from "./start-server.ts";
import { computer, newMeeting } from "./testing/computer.ts";

test("another device follows a meeting to its minutes, over streams that close", async (t) => {
  const server = await startServer({ folder: tempFolder(t) });
  t.after(server.stop);
  const [recording, following] = [computer(server), computer(server)];
  await recording.signIn("sarah@quorvane.example");
  await following.signIn("sarah@quorvane.example");
  const events = createEvents({ api: following.api, clock: systemClock, log: () => {} });
  const seen: string[] = [];
  const account = events.watchUser({
    onOpen: () => seen.push("open"),
    onLiveChanged: ({ live, paused }) => seen.push(live ? (paused ? "paused" : "live") : "ended"),
    onChanged: () => seen.push("changed"),
  });
  t.after(account.stop);
  await until(() => seen.length === 1, "the account's stream");

  const { id } = await recording.api.createMeeting(newMeeting());
  assert.equal((await following.api.getHome()).liveNow?.[0]?.meetingId, id);
  assert.deepEqual((await recording.api.getHome()).liveNow, []);
  let last = "";
  const meeting = events.watchMeeting(id, {
    onLive: ({ topic }) => {
      last = topic ?? "nothing yet";
    },
    onMeeting: ({ status }) => {
      last = status ?? "";
    },
  });
  t.after(meeting.stop);
  await until(() => last === "nothing yet", "the first state");
  const lines = [{ t: 1, text: "Let us begin with the new website. We have so much to say about it today." }];
  await recording.api.putSegment(id, 0, { t0: 0, dur: 9, lines });
  await until(() => last === "New website", "the topic");
  server.control.closeStreams();
  await recording.api.updateMeeting(id, { paused: true });
  const { rev } = await recording.api.endMeeting(id, { elapsed: 60, lastSeq: 0, lang: "en" });
  await until(() => last === "done", "the minutes");
  assert.equal((await following.api.getMeeting(id, { waitS: 5, rev })).summary?.title, "New website");
  assert.deepEqual(seen.slice(0, 4), ["open", "live", "changed", "live"]);
});
