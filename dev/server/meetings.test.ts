import assert from "node:assert/strict";
import { test } from "node:test";
import { tempFolder } from "../../src/base/testing/temp-folder.ts";
import type { SegmentBody } from "../../src/client/index.ts";
import type { LoggedRequest } from "./serve.ts";
import { startServer } from "./start-server.ts";
import { computer, newMeeting } from "./testing/computer.ts";

const SPOKEN = [
  "Let us begin with the new website. We decided to launch the new website on the first of March.",
  "Sarah will write the report by Friday. How much money do we need for the hotel?",
];
const piece = (text: string, more: Partial<SegmentBody> = {}): SegmentBody => ({
  t0: 0,
  dur: 9,
  lines: text ? [{ t: 1, text }] : [],
  ...more,
});

test("a meeting becomes minutes, and a restart in between forgets nothing", async (t) => {
  const folder = tempFolder(t);
  let server = await startServer({ folder });
  t.after(() => server.stop());
  const { api, signIn } = computer(server);
  await signIn("sarah@quorvane.example");
  const meeting = newMeeting();
  const { id, status } = await api.createMeeting(meeting);
  assert.deepEqual([id, status], [meeting.id, "recording"]);
  for (const [seq, text] of SPOKEN.entries()) await api.putSegment(id, seq, piece(text, { elapsed: 60 }));
  const live = await api.getLive(id);
  assert.deepEqual([live.topic, live.elapsed, live.cards?.length], ["New website", 60, 3]);

  server.control.holdMinutes();
  const end = { elapsed: 50, lastSeq: 9, lang: "en" };
  const ended = await api.endMeeting(id, end);
  assert.deepEqual(await api.endMeeting(id, end), ended);
  await assert.rejects(api.putSegment(id, 3, piece("Too late.")), { code: "conflict" });
  await assert.rejects(api.updateMeeting(id, { elapsed: 90 }), { code: "conflict" });

  await server.stop();
  server = await startServer({ folder, port: Number(new URL(server.url).port) });
  const done = await api.getMeeting(id, { waitS: 5, rev: ended.rev, include: "transcript" });
  assert.deepEqual([done.status, done.title, done.elapsed], ["done", "New website", 50]);
  assert.deepEqual(done.summary?.actionItems?.[0]?.owner, "Sarah");
  assert.deepEqual(
    done.transcript?.map(({ lines }) => lines?.[0]?.text),
    SPOKEN,
  );
  assert.equal((await api.getHome()).youOwe?.[0]?.task, "Write the report");
  assert.equal((await api.listCommitments()).items[0]?.text, "Write the report");
});

test("of two texts for one piece the better one stays, unless it is taken back", async (t) => {
  const server = await startServer({ folder: tempFolder(t) });
  t.after(server.stop);
  const { api, signIn } = computer(server);
  await signIn("sarah@quorvane.example");
  const { id } = await api.createMeeting(newMeeting());
  const steps: [SegmentBody, string | undefined][] = [
    [piece("Small model."), "Small model."],
    [piece("Large model.", { rank: "device-turbo" }), "Large model."],
    [piece("Small model again."), "Large model."],
    [piece("", { engine: "server" }), undefined],
  ];
  for (const [body, stays] of steps) {
    await api.putSegment(id, 0, body);
    const { transcript } = await api.getMeeting(id, { include: "transcript" });
    assert.equal(transcript?.[0]?.lines?.[0]?.text, stays);
  }
});

test("a closed organisation's text is refused, and the log knows what arrived", async (t) => {
  const log: LoggedRequest[] = [];
  const companies = [
    { slug: "vault", name: "Vault", cloudPolicy: "no" },
    { slug: "acme", name: "Acme", cloudPolicy: "ask" },
  ] as const;
  const server = await startServer({
    folder: tempFolder(t),
    companies: [...companies],
    log: (one) => log.push(one),
  });
  t.after(server.stop);
  const { api, signIn } = computer(server);
  const { me } = await signIn("sarah@quorvane.example");
  const filedIn = (slug: string) => {
    const orgId = me!.organisations.find((org) => org.slug === slug)!.id;
    return newMeeting({ title: "Merger", orgId, orgState: "filed" });
  };
  await assert.rejects(api.createMeeting({ ...filedIn("vault"), override: true }), { code: "policy_closed" });
  await assert.rejects(api.createMeeting(filedIn("acme")), { code: "consent_required" });
  await api.createMeeting({ ...filedIn("acme"), override: true });
  await api.setConsent(filedIn("acme").orgId!, true);
  const { id } = await api.createMeeting(filedIn("acme"));
  await api.putSegment(id, 0, piece("The price is nine."));

  // Filed elsewhere, its text must not stay.
  await api.updateMeeting(id, { orgId: filedIn("vault").orgId });
  await assert.rejects(api.putSegment(id, 1, piece("The price is ten.")), { code: "policy_closed" });
  assert.deepEqual((await api.getMeeting(id, { include: "transcript" })).transcript, []);
  const arrived = log.filter(({ body }) => body.includes("The price is"));
  assert.deepEqual(
    arrived.map(({ method, status }) => [method, status]),
    [
      ["PUT", 200],
      ["PUT", 403],
    ],
  );
});

test("each trouble comes as asked for", async (t) => {
  const server = await startServer({ folder: tempFolder(t) });
  t.after(server.stop);
  const { api, signIn } = computer(server);
  await signIn("sarah@quorvane.example");
  const { trouble } = server.control;
  const create = async () => {
    const meeting = newMeeting();
    const error = await api.createMeeting(meeting).then(
      () => "ok",
      ({ code }) => code,
    );
    const { items } = await api.listMeetings();
    return [error, items.some(({ id }) => id === meeting.id)];
  };
  const route = "POST /v1/meetings";
  for (const [how, error, isDone] of [
    [{ cut: "before" }, "network", false],
    [{ cut: "after" }, "network", true],
    [{ cut: "half" }, "network", true],
    [{ status: 503 }, "not_ready", false],
    [{ status: 429, code: "budget_exceeded" }, "budget_exceeded", false],
    [{ delayMs: 20 }, "ok", true],
  ] as const) {
    const end = trouble(route, how);
    assert.deepEqual(await create(), [error, isDone], JSON.stringify(how));
    end();
  }
  trouble("*", { status: 500, every: 3, times: 2 });
  let calls = "";
  for (let i = 0; i < 9; i++)
    calls += await api.getMe().then(
      () => ".",
      () => "x",
    );
  assert.equal(calls, "..x..x...");
});
