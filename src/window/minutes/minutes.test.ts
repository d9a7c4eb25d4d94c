import assert from "node:assert/strict";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { aRecording } from "../../account/testing/a-recording.ts";
import { settle } from "../../base/testing/moved-clock.ts";
import { sound } from "../../meetings/testing/test-store.ts";
import type { MeetingRecord } from "../../record/index.ts";
import type { MinutesExport } from "../deps.ts";
import { meeting, workshop } from "../testing/a-meeting.ts";
import { aWindow } from "../testing/a-window.ts";

test("a recording that ends opens its minutes, whose tasks are ticked and whose speakers get names", async (t) => {
  const { act, state, store, signIn, shows, client } = await aWindow(t, { hear: workshop });
  await signIn();
  await act("onboarding:finish", {});
  await act("record:start");
  await act("notice:confirm");
  const { cur } = store;
  for (let i = 0; i < 6; i++) store.segment(i, sound(3), i * 3, i === 5, i * 3 + 3);
  await shows("the minutes", ({ view }) => view === "meeting");
  const minutes = () => state().meeting!;
  assert.deepEqual([minutes().id, minutes().justEnded, minutes().remote], [cur!.id, true, false]);
  await shows("what was decided", () => minutes().decisions.length > 0);
  assert.deepEqual(
    [minutes().decisionLine, minutes().actionItems.map(({ task, owner, done }) => [task, owner, done])],
    [
      "We decided to launch the new website in March.",
      [
        ["Write the press release", "Sarah", false],
        ["Call the printer", "Omar", false],
      ],
    ],
  );
  assert.deepEqual([minutes().canRecap, minutes().canShare, minutes().pending], [true, true, null]);

  // Home names the meeting by the server's id.
  const { id, serverId } = minutes();
  await act("nav", { view: "home" });
  await shows("the tasks on Home", ({ home }) => home.youOwe.length > 0);
  const owed = () => state().home.youOwe.map(({ task, done }) => [task, done === true]);
  assert.deepEqual(owed(), [["Write the press release", false]]);
  assert.deepEqual(await act("todo", { meetingId: serverId!, index: 0 }), { ok: true });
  assert.deepEqual(owed(), [["Write the press release", true]]);
  assert.match(readFileSync(join(cur!.exportDir!, "Minutes.md"), "utf8"), /- \[x\] Write the press release/);
  await act("nav", { view: "meeting", id });
  assert.deepEqual(
    minutes().actionItems.map(({ done }) => done),
    [true, false],
  );
  await settle();
  await client.bridge.idle();
  assert.deepEqual((await client.api.getMeeting(serverId!)).todo, { 0: true });

  aRecording(store.dir(id), 1000);
  client.recordingReady(id);
  await shows("the speakers", () => minutes().speakers?.quotes.A !== undefined);
  const speakers = () => minutes().speakers!;
  const guessed = [
    { key: "A", name: "Sarah", auto: true },
    { key: "B", name: "Omar", auto: true },
  ];
  assert.deepEqual([speakers().list, speakers().canName], [guessed, true]);
  assert.ok(speakers().quotes.A!.includes(workshop(1)));
  assert.equal((await act("speaker:name", { key: "a", name: "Omar" })).ok, false);
  // Saving a guess as it is confirms it.
  const named = await act("speaker:name", { meetingId: id, key: "A", name: "Sarah" });
  assert.deepEqual(named, { ok: true, result: { ok: true } });
  await act("speaker:name", { meetingId: id, key: "B", name: "" });
  assert.deepEqual(speakers().list, [{ key: "A", name: "Sarah" }, { key: "B" }]);
});

test("minutes that only the server keeps can be read, ticked and exported, one file at a time", async (t) => {
  const office = await aWindow(t, { hear: workshop });
  await office.signIn();
  const { server: link } = await meeting(office.store);
  const exported: MinutesExport[] = [];
  let close = () => {};
  const home = await aWindow(t, {
    server: office.server,
    exportMinutes: async (wanted) => {
      exported.push(wanted);
      await new Promise<void>((done) => {
        close = done;
      });
      return { cancelled: true };
    },
  });
  // Nothing is copied to this computer.
  office.server.control.trouble("GET /v1/meetings", { status: 503 });
  await home.signIn();
  await home.act("onboarding:finish", {});
  const meetingId = link!.id!;
  await home.act("nav", { view: "meeting", id: meetingId });
  const minutes = () => home.state().meeting!;
  assert.deepEqual(
    [minutes().id, minutes().remote, minutes().orgName, minutes().actionItems.length, minutes().canRecap],
    [meetingId, true, "Personal", 2, true],
  );
  await home.act("todo", { index: 0 });
  assert.equal(minutes().actionItems[0]!.done, true);
  assert.deepEqual((await office.client.api.getMeeting(meetingId)).todo, { 0: true });
  assert.deepEqual(await home.act("regen", { id: meetingId }), { ok: false, error: "conflict" });

  const first = home.act("export:pdf", { meetingId });
  assert.deepEqual(await home.act("export:md", { meetingId }), { ok: true, result: { busy: true } });
  close();
  assert.deepEqual(await first, { ok: true, result: { cancelled: true } });
  assert.deepEqual(
    exported.map(({ kind, lang, meeting: { title } }) => [kind, lang, title]),
    [["pdf", "en", minutes().title]],
  );
});

test("the minutes say what became of a meeting, and what can be done", async (t) => {
  const { act, state, store } = await aWindow(t, { hear: workshop });
  await act("onboarding:finish", {});
  const record = await meeting(store);
  const whole = structuredClone(record);
  const show = async (change: Partial<MeetingRecord>) => {
    Object.assign(record, structuredClone(whole), { pending: undefined, guestStopped: undefined }, change);
    await act("nav", { view: "meeting", id: record.id });
    return state().meeting!;
  };
  const summary = whole.summary!;

  const said = await show({
    summary: { ...summary, decisions: [" One ", "", "Two"], decisionsBy: ["A", "B", "nobody"] },
  });
  assert.deepEqual(
    [said.decisions, said.decisionsBy],
    [
      ["One", "Two"],
      ["A", null],
    ],
  );
  assert.ok(!("decisionsBy" in (await show({ summary: { ...summary, decisionsBy: ["A", "B"] } }))));

  const interrupted = await show({ status: "interrupted", lastSeg: false });
  assert.match(interrupted.error, /^Kavo was closed while/);
  assert.deepEqual([interrupted.interrupted, interrupted.canRegenerate], [true, true]);
  const failed = await show({ error: "No model answered." });
  assert.deepEqual(
    [failed.error, failed.canRegenerate, failed.canRecap],
    ["No model answered.", true, false],
  );

  const quiet = await show({ silenceEnd: { auto: true } as MeetingRecord["silenceEnd"] });
  assert.equal(quiet.silenceHint, "Ended after 5 quiet minutes.", "nothing is on the way any more");

  const held = await show({ pending: "cloud", summary: null });
  assert.deepEqual([held.pending, held.canRegenerate, held.guestCard], ["cloud", false, { limit: false }]);
  assert.deepEqual(await act("export:md", { meetingId: record.id }), { ok: false, error: "conflict" });
  assert.deepEqual((await show({ guestStopped: true })).guestCard, { limit: true });
});
