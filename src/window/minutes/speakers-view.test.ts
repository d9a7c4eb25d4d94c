import assert from "node:assert/strict";
import { test } from "node:test";
import type { MeetingRecord, SpeakersState } from "../../record/index.ts";
import { speakersView } from "./speakers-view.ts";

const by = { by: { name: "Omar", email: "" }, at: null, access: "read" as const, filedOrgId: null };

function aMeeting(speakers: SpeakersState, given: object = {}): MeetingRecord {
  return { server: { id: "m1" }, segments: [], speakers, ...given } as unknown as MeetingRecord;
}

test("speakers show once the voices are told apart, and only their owner may name them", () => {
  const list = [{ key: "A", name: " \u202e ", auto: true }, { key: "b" }, { key: "S12", name: "Sara" }];
  for (const [what, speakers, shared, state] of [
    ["on its way", { state: "uploading" }, null, "preparing"],
    ["waiting to go", { pending: true }, null, "preparing"],
    ["on its way, shared", { state: "processing" }, by, undefined],
    ["failed", { state: "failed", pending: true, list }, null, undefined],
    ["nobody", { state: "done", list: [{ key: "ab" }, { key: "S1" }] }, null, undefined],
    ["done", { state: "done", list }, null, "ready"],
  ] as const)
    assert.equal(speakersView(aMeeting(speakers as SpeakersState), shared)?.state, state, what);

  const done = { state: "done", list } as const;
  assert.deepEqual(speakersView(aMeeting(done), null)?.list, [{ key: "A" }, { key: "S12", name: "Sara" }]);
  assert.equal(speakersView(aMeeting(done), by)?.canName, false);
  assert.equal(speakersView(aMeeting(done, { server: {} }), null)?.canName, false);
});

test("names come from the invitation, quotes from what each has said", () => {
  const names = ["Lina", "LINA", "omar@quorvane.example", "", "sara", ...Array(20).keys()].map(String);
  const attendees = names.map((name) => ({ name }));
  const long = `${"word ".repeat(27)}    end of it all`;
  const lines = ["Too short.", "The first one.", "The second one.", long, "The fourth one is too many."].map(
    (text) => ({ t: 0, text, sp: "A" }),
  );
  const view = speakersView(
    aMeeting(
      { state: "done", list: [{ key: "A", name: "Sara" }] },
      {
        context: { calendarEvent: { attendees } },
        segments: [null, { lines: [...lines, { t: 1, text: long }] }],
      },
    ),
    null,
  )!;
  assert.deepEqual(view.invitees.slice(0, 3), [
    { name: "Lina", taken: false },
    { name: "sara", taken: true },
    { name: "0", taken: false },
  ]);
  assert.equal(view.invitees.length, 12);
  const { A: quotes } = view.quotes;
  assert.deepEqual([quotes!.length, quotes![0]], [3, "The first one."]);
  assert.match(quotes![2]!, /^word .*\S…$/);
  assert.ok(quotes![2]!.length <= 140);
});
