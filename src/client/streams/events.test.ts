/*
 * Runs the account's and a meeting's watches against a scripted local HTTP server, through the
 * real api, and checks what they hand on, what they ask for next and when they end. `testEvents`
 * joins that server to a clock that runs fast and lists the waits. A script tells requests apart
 * by `server.seen.length`, which already counts the request being answered, because the server
 * notes it before it calls the script. A watch goes on until it is refused or stopped, so a test
 * has to stop it or wait for its `done`.
 */
import assert from "node:assert/strict";
import type { ServerResponse } from "node:http";
import { test } from "node:test";
import { type Clock, systemClock } from "../../base/clock.ts";
import { Reply, type Script } from "../testing/scripted-server.ts";
import { testApi } from "../testing/test-api.ts";
import { createEvents } from "./events.ts";

/** Waits pass a hundred times faster, and are written down. */
function hurriedClock() {
  const waits: number[] = [];
  const clock: Clock = {
    ...systemClock,
    // The asked time is noted but only a hundredth of it is waited: the 60,000 ms after which a
    // silent line is cut pass in 600 ms, and still stand in `waits` as 60000.
    setTimeout(run, ms) {
      waits.push(ms);
      return systemClock.setTimeout(run, ms / 100);
    },
  };
  return { clock, waits };
}

async function testEvents(t: { after(run: () => void): void }, script: Script) {
  const { clock, waits } = hurriedClock();
  const { api, server, logged } = await testApi(t, script);
  const events = createEvents({
    api,
    clock,
    log: (ev, fields) => logged.push({ ev, ...fields }),
    // With a fixed draw the backoff waits are exact, so a test can compare them with 1000, 2000
    // and 4000.
    random: () => 1,
  });
  const ofStream = () => logged.filter(({ ev }) => ev !== "api");
  return { events, server, waits, ofStream };
}

/**
 * Without an id no `id:` line is written, so the parser keeps the id that came before.
 */
const tell = (response: ServerResponse, event: string, data: unknown, id = "") =>
  response.write(`${id && `id: ${id}\n`}event: ${event}\ndata: ${JSON.stringify(data)}\n\n`);

test("the account's feed goes on where it was cut, and hands on only what it knows", async (t) => {
  const heard: unknown[] = [];
  const { events, server } = await testEvents(t, (_, response) => {
    response.writeHead(200).write(": here\n\n");
    if (server.seen.length > 1) return;
    tell(response, "meeting.changed", { id: "m1", rev: 3, deleted: true }, "41");
    tell(response, "live.changed", { id: "m2", live: "yes", paused: true });
    tell(response, "share.changed", { id: "m3", shared: true, filed: false });
    tell(response, "message", { type: "commitment.changed", id: "c1", rev: 2 });
    tell(response, "settings.changed", { area: "sounds" });
    tell(response, "settings.changed", {});
    tell(response, "meeting.changed", { rev: 4 });
    // `JSON.parse` throws on this one; the error must stay within the one event, so that "m4"
    // still arrives.
    response.write("event: meeting.changed\ndata: {broken\n\n");
    tell(response, "meeting.changed", { id: "m4" }, "42");
    response.end();
  });
  const hear = (kind: string) => (change: unknown) => heard.push([kind, change]);
  await new Promise<void>((reopened) => {
    let opened = 0;
    const watch = events.watchUser({
      lastEventId: "40",
      onChanged: (change) => {
        hear("changed")(change);
        throw new Error("a listener's own fault");
      },
      onLiveChanged: hear("live"),
      onShareChanged: hear("share"),
      onCommitmentChanged: hear("commitment"),
      onSettingsChanged: hear("settings"),
      onOpen: () => {
        // The second opening comes after the whole first stream was read, so `heard` is complete
        // by then.
        if (++opened === 2) reopened();
      },
    });
    t.after(watch.stop);
  });
  assert.deepEqual(heard, [
    ["changed", { id: "m1", deleted: true }],
    ["live", { id: "m2", live: false, rev: 0, paused: true }],
    ["share", { id: "m3", shared: true }],
    ["commitment", { id: "c1", rev: 2 }],
    ["settings", { area: "reminders" }],
    ["changed", { id: "m4", deleted: false }],
  ]);
  // The first request carries the caller's "40", the second "42", the last id that was read.
  assert.deepEqual(
    server.seen.map(({ headers }) => [headers.accept, headers["last-event-id"]]),
    [
      ["text/event-stream", "40"],
      ["text/event-stream", "42"],
    ],
  );
});

test("a followed meeting moves on by polls while streams don't get through", async (t) => {
  const revs: number[] = [];
  const { events, server, waits } = await testEvents(t, ({ route }, response) => {
    if (route.endsWith("/live")) return { rev: 8 };
    // Requests 1 to 3 fail, request 4 is the poll, and request 5 is the stream that gets through.
    if (server.seen.length < 4) return new Reply(500);
    response.writeHead(200);
    for (const rev of [7, 8, 9]) tell(response, "live", { rev });
  });
  await new Promise<void>((arrived) => {
    const watch = events.watchMeeting("m", {
      rev: 5,
      onLive: ({ rev }) => {
        revs.push(rev);
        if (rev === 9) arrived();
      },
    });
    t.after(watch.stop);
  });
  // The poll brings 8; then the stream's 7 is dropped as older, its 8 passes because it is equal,
  // and 9 ends the wait.
  assert.deepEqual(revs, [8, 8, 9]);
  const stream = "GET /v1/meetings/m/events";
  assert.deepEqual(server.routes(), [stream, stream, stream, "GET /v1/meetings/m/live", stream]);
  assert.deepEqual(server.seen[3]!.query, { wait: "20", rev: "5" });
  // Timers of 60,000 ms guard against silence; what is left are the pauses after failures.
  const retries = waits.filter((ms) => ms < 60_000);
  assert.deepEqual(retries.slice(0, 3), [1000, 2000, 4000]);
});

test("a refused stream ends for good", async (t) => {
  for (const status of [401, 403, 404]) {
    const { events, server } = await testEvents(t, () => new Reply(status));
    let why = 0;
    const watch = events.watchMeeting("m", {
      onGiveUp: (error) => {
        why = error.status;
      },
    });
    await watch.done;
    assert.deepEqual([why, watch.gaveUp, watch.connected], [status, true, false]);
    assert.equal(server.routes().filter((route) => route.startsWith("GET")).length, 1);
  }
});

test("a line that died in silence is replaced, whether or not it was ever open", async (t) => {
  // An opened line that is cut ends without an error, and a comment is no event, so `got` is
  // false; a request without an answer rejects with "aborted".
  const cases: [Script, object][] = [
    [(_, response) => void response.writeHead(200).write(": here\n\n"), { ev: "sse-ended", got: false }],
    [() => undefined, { ev: "sse-failed", code: "aborted", status: 0 }],
  ];
  for (const [script, ended] of cases) {
    const { events, server, ofStream } = await testEvents(t, script);
    const watch = events.watchUser({});
    t.after(watch.stop);
    while (server.seen.length < 2) await new Promise((later) => setTimeout(later, 20));
    assert.deepEqual(ofStream()[0], ended);
  }
});

test("stopping ends a watch at once, whatever it waits for", async (t) => {
  const waitsFor: Script[] = [
    () => undefined, // an answer that never comes
    (_, response) => void response.writeHead(200).write(": here\n\n"),
    () => new Reply(500),
  ];
  for (const script of waitsFor) {
    const { events, server } = await testEvents(t, script);
    const watches = [events.watchUser({}), events.pollLive("m", {})];
    while (server.seen.length < 2) await new Promise((later) => setTimeout(later, 5));
    for (const watch of watches) {
      watch.stop();
      // This wait is the check: a watch that ignored its stop would leave it pending.
      await watch.done;
    }
  }
});

test("live polling asks for what is newer than it has", async (t) => {
  const { events, server } = await testEvents(t, ({ query }) => {
    // Rev 3 brings 4, the 503 makes it ask with 4 again, that brings 5, and the 404 settles
    // `done`.
    if (server.seen.length === 2) return new Reply(503);
    return server.seen.length === 4 ? new Reply(404) : { rev: Number(query.rev ?? 0) + 1 };
  });
  const revs: number[] = [];
  await events.pollLive("m", { rev: 3, onLive: ({ rev }) => revs.push(rev) }).done;
  assert.deepEqual(revs, [4, 5]);
  assert.deepEqual(
    server.seen.map(({ query }) => query.rev),
    ["3", "4", "4", "5"],
  );
});
